import { Component, inject, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { Session } from '../../account/session';
import { Api } from '../../frame/api/api';
import { isOutage, whatFailed } from '../../frame/api/outage';
import type { RequestError } from '../../frame/api/types';
import { FILTERS } from '../../frame/filters/filters';
import { type Names, name } from '../../frame/filters/name';
import { painted } from '../../frame/painted';
import { task } from '../../frame/task';
import type { ValidationResult } from '../../checkout/types';
import type { InvitePromotion, PaymentDetails } from '../types';

const FIELD = '#promo_code';

/** Takes the code of a promotion to which the shopper was invited. */
@Component({
  selector: 'promo-code',
  imports: [FILTERS, FormsModule],
  template: `
    @if (details().invitePromotion; as promotion) {
      <p class="notice success">
        <span>
          <b>{{ promotion.promoCode }}</b>
          {{ nameOf(promotion) }}
        </span>
        <button type="button" class="link" (click)="details().invitePromotion = undefined">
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
  /** Nobody could look up the code. Who comes back to the step may have a network again. */
  private failed?: PaymentDetails['refusedPromo'];

  /** What was typed is there again when the shopper comes back to the step, and so is why it isn't taken. */
  protected get promoCode(): string {
    return this.details().promoCode ?? '';
  }

  protected set promoCode(typed: string) {
    this.details().promoCode = typed;
  }

  /** Why the code in the field isn't taken. */
  protected get promoCodeErr(): string | undefined {
    const { refusedPromo = this.failed } = this.details();
    return refusedPromo?.code === this.promoCode.trim() ? refusedPromo.text : undefined;
  }

  /** The back end has a record a language, or only its text. */
  protected nameOf({ description }: InvitePromotion): string {
    return name(description, 'name') || name(description);
  }

  /** A code was typed, and nobody knows yet whether it is one. */
  get isLeft(): boolean {
    return !!this.promoCode.trim() && !this.promoCodeErr;
  }

  /** The shopper goes on with a code in the field: it is added first. Who has read that it isn't taken may go on without. */
  async addLeft(): Promise<ValidationResult | undefined> {
    const { unknownPromo } = this.details();
    while (this.isLeft) await (this.lookUp.isRunning ? this.adding : this.addPromoCode());
    const isRead = !!this.failed && this.failed.code === unknownPromo;
    return this.promoCodeErr && !isRead ? { selector: FIELD } : undefined;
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
      this.details().invitePromotion = { description, promoCode, promotionId, inviteId };
      this.promoCode = '';
    } catch (failure) {
      const { response, statusCode } = failure as Partial<RequestError>;
      // An outage says nothing of the code.
      if (isOutage(failure)) {
        this.failed = { code: promoCode, text: whatFailed(statusCode) };
        this.details().unknownPromo = promoCode;
      } else this.details().refusedPromo = { code: promoCode, text: response?.error || 'Promo code unidentified' };
      const field = document.querySelector<HTMLElement>(FIELD);
      const { activeElement } = document;
      // Who has gone on to another field is typing there.
      if (activeElement !== field && activeElement?.matches('input')) return;
      // The reason would be covered by the bar of the step.
      await painted();
      field?.focus();
      field?.scrollIntoView({ block: 'center' });
    }
  });
}

interface Promotion extends Pick<InvitePromotion, 'promotionId' | 'inviteId'> {
  names?: Names;
}
