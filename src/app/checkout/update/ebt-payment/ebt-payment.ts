import { Component, DestroyRef, inject } from '@angular/core';
import { CardNumber } from '../../../account/payment-methods/card-number';
import { ChosenArea } from '../../../areas/chosen-area';
import type { EbtCard } from '../../../account/types';
import { User } from '../../../account/user';
import { Cart } from '../../../cart/cart';
import type { EbtEligible } from '../../../cart/ebt';
import { CART_LINE_TYPES } from '../../../cart/enums';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { Events } from '../../../frame/events';
import { FILTERS } from '../../../frame/filters/filters';
import { QvIcon } from '../../../frame/icons/icon';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { OrderEdit } from '../../../orders/edit/order-edit';
import { ebtBranchSettings } from '../../../payments/ebt-branch-settings';
import { AmountField } from '../../../payments/fields/amount-field';
import type { EbtEntered } from '../../../payments/types';
import { UpdateDraft } from '../update-draft';
import { UpdateSteps } from '../update-steps';
import {
  type EbtPartInfo,
  Resplit,
  lowerEligibleAndCalculateCaps,
  ebtChanges,
  ebtParts,
  roundToCents,
  calculateUpdateSums,
} from './resplit';
import { ResplitSubmission } from './resplit-submission';

/** The step that asks how much of an updated order the EBT card pays. */
@Component({
  selector: 'qv-update-ebt-payment',
  imports: [AmountField, CardNumber, FILTERS, LoadFailed, QvIcon],
  templateUrl: './ebt-payment.html',
  styleUrl: './ebt-payment.scss',
  host: { class: 'stack' },
  providers: [ResplitSubmission],
})
export class EBTPaymentCtrl {
  private readonly chosen = inject(ChosenArea);
  private readonly cart = inject(Cart);
  protected readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly draft = inject(UpdateDraft);
  private readonly edit = inject(OrderEdit);
  private readonly steps = inject(UpdateSteps);
  private readonly submission = inject(ResplitSubmission);
  private readonly user = inject(User);

  private readonly order = this.draft.order!;
  protected readonly parts = this.order ? ebtParts(this.order, ebtBranchSettings(this.config, this.chosen)) : [];
  protected readonly mainLastDigits = this.order?.paymentData?.mainPayment?.lastFourDigits;
  protected ebtCard?: EbtCard;
  protected readonly entered: EbtEntered = {};
  /**
   * The entered amounts. If the shopper enters one that is too high, it isn't copied here, and the previous one stays.
   */
  private possible: EbtEntered = { fsAmount: undefined, cbAmount: undefined };
  /** The value of `possible` when the shopper last left one of the fields. */
  private before = { ...this.possible };
  protected errors: Partial<Record<EbtPartInfo['key'], string>> = {};
  protected dividedCart!: EbtEligible;
  /** The maximum amounts that the EBT card may pay: in food stamps (`snap`) and in cash benefits. */
  protected caps!: ReturnType<typeof lowerEligibleAndCalculateCaps>;
  protected summary!: Resplit['summary'];
  protected isShown = false;
  protected hasFailed = false;

  constructor() {
    const { draft, steps } = this;
    draft.resplit = undefined;
    steps.setStep({ back: steps.exit });
    inject(Events).on('cart.update.complete', () => this.order && this.recalculateAmounts(), inject(DestroyRef));
    if (steps.checkOrderOrLeave()) void this.start();
  }

  protected async start(): Promise<void> {
    const { order, steps } = this;
    this.hasFailed = false;
    try {
      const { ebtCards } = await this.user.getKnownUserSettings();
      const digits = order.paymentData?.ebtPayment?.lastFourDigits;
      this.ebtCard = ebtCards?.find(({ lastFourDigits }) => lastFourDigits === digits);
    } catch {
      this.hasFailed = true;
      return;
    }
    this.recalculateAmounts();
    const { snap, cash } = this.dividedCart;
    this.isShown = !!(snap.immutableWithTax || cash.immutableWithTax);
    if (this.isShown) steps.setStep({ back: steps.exit, forward: () => this.openSummary() });
    // The EBT card can't pay for anything in the order any more. Updates the order at once, which refunds the card.
    else this.hasFailed = !(await this.submission.submit(this.recalculateAndBuildResplit()));
  }

  /** Whether to show the field for food stamps or cash benefits. Hidden if they can't pay for anything in the order. */
  protected isOffered({ key, isEnabled }: EbtPartInfo): boolean {
    return !!this.ebtCard && isEnabled && !!this.dividedCart[key].immutableWithTax;
  }

  protected onChangeEBTChargeType({ key, valName }: EbtPartInfo, amount?: number | null): void {
    const { entered, errors } = this;
    if (amount === entered[valName]) return;
    entered[valName] = amount;
    if ((amount || 0) > this.caps[key]) {
      errors[key] = 'Invalid exceeding';
      return;
    }
    delete errors[key];
    this.possible = { fsAmount: entered.fsAmount, cbAmount: entered.cbAmount };
    this.recalculateAmounts();
  }

  /** Called when the shopper leaves a field. If the amount is too high, restores the previous amounts. */
  protected acceptOrRestoreAmount({ key }: EbtPartInfo): void {
    if (this.errors[key]) {
      this.possible = { ...this.before };
      Object.assign(this.entered, this.before);
      this.recalculateAmounts();
    }
    this.before = { ...this.possible };
  }

  /**
   * Calculates how much food stamps and cash benefits may pay, and what is left for the credit card. Lowers entered
   * amounts that have become too high, because the cart may have changed.
   */
  private recalculateAmounts(): void {
    const { cart, order, parts, possible } = this;
    for (;;) {
      this.dividedCart = cart.getEBTEligible();
      this.caps = lowerEligibleAndCalculateCaps(parts, order, cart.total, possible, this.dividedCart);
      const part = parts.find(({ key, valName }) => (possible[valName] || 0) > this.caps[key]);
      if (!part) break;
      possible[part.valName] = this.entered[part.valName] = this.caps[part.key];
    }
    this.summary = calculateUpdateSums(order, cart.total, possible, this.dividedCart).summary;
  }

  private recalculateAndBuildResplit(): Resplit {
    this.recalculateAmounts();
    const { cart, dividedCart: eligible, ebtCard, order, parts, possible: entered } = this;
    const products = cart.getLines().filter(({ type }) => type === CART_LINE_TYPES.PRODUCT);
    return {
      items: roundToCents(products.reduce((sum, { quantity }) => sum + quantity, 0)),
      ...calculateUpdateSums(order, cart.total, entered, eligible),
      changes: ebtChanges(parts, entered, ebtCard?.id),
      ...{ parts, eligible, entered, order, ebtCard },
      slot: { ...order, ...this.edit.slot },
    };
  }

  private async openSummary(): Promise<void> {
    const { possible } = this;
    const isAllByCard = !possible.fsAmount && !possible.cbAmount;
    if (isAllByCard && !(await this.confirmFullCardCharge())) return;
    this.draft.resplit = this.recalculateAndBuildResplit();
    await this.steps.goTo('ebt-summary');
  }

  private confirmFullCardCharge(): Promise<boolean> {
    const text = 'confirm_full_credit_card_charge_';
    return this.design.confirm({
      title: `${text}title`,
      content: `${text}content`,
      ok: `${text}content_btn_confirm`,
      cancel: `${text}content_btn_back`,
    });
  }
}
