import { Component, inject, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { Session } from '../../account/session';
import { Api } from '../../frame/api/api';
import { isOutage, outageText } from '../../frame/api/outage';
import type { RequestError } from '../../frame/api/types';
import { FILTERS } from '../../frame/filters/filters';
import { type Names, name } from '../../frame/filters/name';
import { nextPaint } from '../../frame/painted';
import { task } from '../../frame/task';
import { prepareRemoval } from '../../frame/widgets/move-up';
import type { ValidationResult } from '../../checkout/types';
import type { InvitePromotion, PaymentDetails } from '../types';

const FIELD = '#promo_code';

/** Lets the shopper enter the code of a promotion to which they were invited. */
@Component({
  selector: 'promo-code',
  imports: [FILTERS, FormsModule],
  template: `
    @if (details().invitePromotion; as promotion) {
      <p class="notice success">
        <span role="alert">
          <b>{{ promotion.promoCode }}</b>
          {{ promotionName(promotion) }}
        </span>
        <button type="button" class="link" (click)="removePromotion()">
          {{ 'Remove' | translate }}
        </button>
      </p>
    } @else {
      <form novalidate (ngSubmit)="addPromoCode()">
        <label class="field">
          <span>{{ 'Promo code' | translate }}</span>
          <input
            id="promo_code"
            name="promoCode"
            autocomplete="off"
            autocapitalize="characters"
            enterkeyhint="done"
            [attr.aria-invalid]="!!promoCodeErr"
            [(ngModel)]="promoCode"
          />
          @if (promoCodeErr) {
            <small class="problem" role="alert">{{ promoCodeErr | translate }}</small>
          }
        </label>
        <button class="button second" [attr.aria-busy]="lookUp.isRunning">{{ 'Add' | translate }}</button>
      </form>
    }
  `,
  styles: `
    form {
      display: flex;
      gap: var(--s2);
      align-items: flex-start;
    }

    .field {
      flex: 1;
      min-width: 0;
    }

    .button {
      min-height: 48px;
      margin-block-start: calc(var(--size-s) * 1.5 + var(--s1));
    }

    .notice > span {
      flex: 1;
    }
  `,
})
export class PromoCode {
  private readonly api = inject(Api);
  private readonly session = inject(Session);
  readonly details = input.required<PaymentDetails>();
  private adding: Promise<void> = Promise.resolve();
  /**
   * The code that couldn't be checked because of an outage, and the message about it. Not kept in `details`, because
   * the network may be back when the shopper returns to this step.
   */
  private failed?: PaymentDetails['refusedPromo'];

  /** The text in the field. Kept in `details`, so that it is still there when the shopper returns to this step. */
  protected get promoCode(): string {
    return this.details().promoCode ?? '';
  }

  protected set promoCode(typed: string) {
    this.details().promoCode = typed;
  }

  /** Why the code in the field was refused, or couldn't be checked. */
  protected get promoCodeErr(): string | undefined {
    const { refusedPromo = this.failed } = this.details();
    return refusedPromo?.code === this.promoCode.trim() ? refusedPromo.text : undefined;
  }

  /**
   * Returns the name of the promotion. For each language, the back end sends either an object with the name, or only a
   * text.
   */
  protected promotionName({ description }: InvitePromotion): string {
    return name(description, 'name') || name(description);
  }

  /** Whether the field contains a code that has to be checked before the shopper continues to the next step. */
  get hasUncheckedCode(): boolean {
    return !!this.promoCode.trim() && !this.promoCodeErr;
  }

  /**
   * Adds the code that is still in the field when the shopper continues to the next step. Returns a problem if that
   * fails. But if the shopper already knows that an outage prevents it, they may continue without the code.
   */
  async addUncheckedCode(): Promise<ValidationResult | undefined> {
    const { unknownPromo } = this.details();
    while (this.hasUncheckedCode) await (this.lookUp.isRunning ? this.adding : this.addPromoCode());
    const isRead = !!this.failed && this.failed.code === unknownPromo;
    return this.promoCodeErr && !isRead ? { selector: FIELD } : undefined;
  }

  protected removePromotion(): void {
    prepareRemoval();
    this.details().invitePromotion = undefined;
  }

  protected addPromoCode(): Promise<void> {
    return (this.adding = this.lookUp());
  }

  protected readonly lookUp = task(async () => {
    const promoCode = this.promoCode.trim();
    if (!promoCode) return;
    this.details().refusedPromo = this.failed = undefined;
    try {
      const { promotion } = await this.api.request<{ promotion: Promotion }>(
        {
          url: '/v2/retailers/:rid/promotions/_query',
          params: { promoCode, userId: this.session.getUserLoginData()?.uid },
        },
        { fireAndForgot: true },
      );
      const { names: description, promotionId, inviteId } = promotion;
      // Moves the focus to the step's main button, so that another Enter continues instead of removing the promotion.
      if (document.activeElement?.closest('promo-code')) prepareRemoval('footer .button');
      this.details().invitePromotion = { description, promoCode, promotionId, inviteId };
      this.promoCode = '';
    } catch (failure) {
      const { response, statusCode } = failure as Partial<RequestError>;
      // After an outage, it isn't known whether the code is valid.
      if (isOutage(failure)) {
        this.failed = { code: promoCode, text: outageText(statusCode) };
        this.details().unknownPromo = promoCode;
      } else this.details().refusedPromo = { code: promoCode, text: response?.error || 'Promo code unidentified' };
      const field = document.querySelector<HTMLElement>(FIELD);
      const { activeElement } = document;
      // The shopper may be typing in another field already. Leaves the focus there.
      if (activeElement !== field && activeElement?.matches('input')) return;
      // Waits until the message below the field is rendered, and then scrolls. Otherwise, the bar with the step's
      // buttons could cover the message.
      await nextPaint();
      field?.focus();
      field?.scrollIntoView({ block: 'center' });
    }
  });
}

interface Promotion extends Pick<InvitePromotion, 'promotionId' | 'inviteId'> {
  names?: Names;
}
