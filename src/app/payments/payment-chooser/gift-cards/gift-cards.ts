import { Component, inject, input } from '@angular/core';
import { CardNumber } from '../../../account/payment-methods/card-number';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { FILTERS } from '../../../frame/filters/filters';
import { QvIcon } from '../../../frame/icons/icon';
import { tryParseJson } from '../../../frame/json';
import { quietly } from '../../../frame/quietly';
import { IconButton } from '../../../frame/widgets/icon-button';
import { prepareRemoval } from '../../../frame/widgets/move-up';
import type { Culture } from '../../../translations/languages';
import type { AddressDetails } from '../../../checkout/types';
import { PaymentMethodPipe } from '../../payment-method';
import type { CheckoutPaymentMethod, GiftCardRedemption, GiftCards, PaymentDetails } from '../../types';

/** Lists the gift cards that pay a part of the order, and lets the shopper add and remove them. */
@Component({
  selector: 'gift-cards',
  imports: [CardNumber, FILTERS, IconButton, PaymentMethodPipe, QvIcon],
  template: `
    <h3>{{ giftCardDisplay?.sectionTitle || 'Gift Cards' | translate }}</h3>
    @if (giftCardDisplay?.sectionSubTitle; as text) {
      <p class="hint">{{ text }}</p>
    }
    <div class="card">
      @for (card of redeemedCards; track card.methodId) {
        <div class="line">
          <qv-icon name="qv-icons-v" />
          <span>
            {{ card.methodId | paymentMethod | translate }}
            <br />
            <card-number class="hint" [digits]="card.cardNumber?.slice(-4)" />
          </span>
          <span class="price" [attr.aria-label]="('Amount to pay' | translate) + ' ' + (card.amount | currency)">
            {{ card.amount | currency }}
          </span>
          <button icon="qv-icons-trash" label="Remove card" (click)="removeGiftCard(card)"></button>
        </div>
      }
      @if (methods().length) {
        <button type="button" class="add" (click)="openGiftCardsPopup()">
          <qv-icon name="qv-icons-add-gift-card" />
          {{ (giftCardDisplay?.cardButton || 'Add GIFT CARD' | translate) || ('Gift card' | translate) }}
        </button>
      }
    </div>
  `,
  styles: `
    @use '../sections';

    /* The button has its own space above and below, so the padding around it is reduced there. */
    .add:first-child {
      margin-block-start: calc(-1 * var(--s3));
    }

    .add:last-child {
      margin-block-end: calc(-1 * var(--s3));
    }
  `,
})
export class GiftCardsSection {
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);

  readonly details = input.required<PaymentDetails>();
  readonly addressDetails = input<AddressDetails>();
  /** The kinds of gift cards that can be added. Empty if none can be added to the chosen payment method. */
  readonly methods = input.required<CheckoutPaymentMethod[]>();

  private readonly texts = tryParseJson<
    Partial<Record<Culture, { sectionTitle?: string; sectionSubTitle?: string; cardButton?: string }>>
  >(this.config.retailer!.settings.giftCardDisplay, {});

  protected get giftCardDisplay() {
    return this.texts[this.config.language.culture];
  }

  protected get redeemedCards(): GiftCardRedemption[] {
    return Object.values(this.details().giftCards ?? {});
  }

  protected removeGiftCard({ methodId }: GiftCardRedemption): void {
    prepareRemoval();
    const { [methodId]: _, ...others } = this.details().giftCards!;
    this.details().giftCards = others;
  }

  protected async openGiftCardsPopup(): Promise<void> {
    const load = () => import('../../add-gift-card/add-gift-card').then(m => m.AddGiftCardCtrl);
    const inputs = {
      giftCards: this.methods(),
      details: this.details(),
      addressDetails: this.addressDetails(),
    };
    const answer = await quietly(
      this.design.dialog<InstanceType<Awaited<ReturnType<typeof load>>>, GiftCards | undefined>({
        ...{ load, inputs, multiple: true, focusOnOpen: false },
        ...{ clickOutsideToClose: false, escapeToClose: false },
      }),
    );
    if (answer && Object.keys(answer).length) this.details().giftCards = answer;
  }
}
