import { Component, OnInit, inject, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { Cart } from '../../cart/cart';
import { isOutage } from '../../frame/api/outage';
import { Config } from '../../frame/config/config';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { roundBalance } from '../../frame/filters/currency';
import { FILTERS } from '../../frame/filters/filters';
import { QvIcon } from '../../frame/icons/icon';
import { prepareRemoval } from '../../frame/widgets/move-up';
import { TypedAs } from '../../frame/widgets/typed-as';
import type { AddressDetails } from '../../checkout/types';
import { basicBill } from '../bill';
import { leftToPay } from '../cashback';
import { AmountField } from '../fields/amount-field';
import { CvvPicture } from '../fields/cvv-picture';
import { FieldHelp } from '../fields/field-help';
import { totalGiftCards } from '../gift-cards';
import { PAYMENT_METHODS, PaymentMethodId } from '../methods';
import { PaymentMethodPipe } from '../payment-method';
import { PaymentsService } from '../payments-service';
import { StoredCards } from '../stored-cards';
import type { CheckoutPaymentMethod, GiftCards, PaymentDetails } from '../types';
import { isVoucher } from '../voucher';
import { giftCardTexts, shortenLegalText } from './texts';

const { CREDIT_CARD } = PAYMENT_METHODS.NAMES;
const { MAX_GIFT_CARD, FINITI } = PAYMENT_METHODS.IDS;

/** A gift card that the shopper is entering and hasn't redeemed yet. */
interface Entry {
  number?: string;
  cvv?: string;
  balance?: number;
  amount?: number | null;
  token?: string;
  lastFourDigits?: string;
  queryTransId?: string;
  errorMessage?: string;
  isCvvMissing?: boolean;
  /** Whether the card's balance is being requested, or the provider's page for the card is open. */
  isBusy?: boolean;
}

/**
 * Lets the shopper redeem gift cards for the order, one of each kind. Closes with all redeemed cards, by the id of
 * their payment method, or with undefined if the shopper cancels, which usually undoes their changes (see `close`).
 */
@Component({
  selector: 'add-gift-card',
  imports: [AmountField, CvvPicture, FILTERS, FieldHelp, FormsModule, PaymentMethodPipe, QvDialog, QvIcon, TypedAs],
  templateUrl: './add-gift-card.html',
  styleUrl: './add-gift-card.scss',
})
export class AddGiftCardCtrl implements OnInit {
  private readonly config = inject(Config);
  private readonly dialog = inject(OpenDialog);
  private readonly payments = inject(PaymentsService);
  private readonly stored = inject(StoredCards);
  private readonly cart = inject(Cart);

  readonly giftCards = input.required<CheckoutPaymentMethod[]>();
  /** How the order is paid so far. */
  readonly details = input<PaymentDetails>({});
  readonly addressDetails = input<AddressDetails>();

  protected readonly texts = giftCardTexts(this.config);
  protected readonly shorten = shortenLegalText;
  protected cards: (CheckoutPaymentMethod & { paymentMethodId: PaymentMethodId })[] = [];
  protected redeemed: GiftCards = {};
  protected entries: Partial<Record<number, Entry>> = {};
  protected selectedGiftCard?: PaymentMethodId;
  /** The kind of gift card whose legal text is shown in full. */
  protected expanded?: PaymentMethodId;
  private readonly removed: GiftCards = {};

  ngOnInit(): void {
    this.redeemed = { ...this.details().giftCards };
    const offered = this.giftCards() as typeof this.cards;
    const order = this.config.retailer!.settings.giftCardOrders;
    this.cards = order
      ? order.split(',').flatMap(id => offered.find(each => each.paymentMethodId === Number(id)) ?? [])
      : offered;
    if (this.cards.length === 1 && !isEnteredOnPage(this.cards[0].paymentMethodId)) {
      this.selectedGiftCard = this.cards[0].paymentMethodId;
    }
  }

  protected get balanceToBePayed(): number {
    return leftToPay({ ...this.details(), giftCards: this.redeemed }, basicBill(this.cart.total));
  }

  protected get isRedeemedGiftCardsExist(): boolean {
    return totalGiftCards({ giftCards: this.redeemed }) > 0;
  }

  /**
   * Whether the selected card could be redeemed, but isn't yet. In that case, the button "Continue to checkout" is
   * hidden, because the shopper may not have seen the button "Redeem".
   */
  protected get isRedeemPending(): boolean {
    return !!this.selectedGiftCard && !this.isDisableRedeemBtn(this.selectedGiftCard);
  }

  protected readonly isPageCard = isEnteredOnPage;

  protected entry(id: PaymentMethodId): Entry {
    return (this.entries[id] ??= {});
  }

  /**
   * Whether the shopper can't use this card, because it is a voucher and vouchers require a credit card for the rest.
   */
  protected isGiftCardNotEligible(id: PaymentMethodId): boolean {
    return isVoucher(id) && this.details().paymentMethod !== CREDIT_CARD;
  }

  protected toggleSelectedGiftCard(id: PaymentMethodId): void {
    this.selectedGiftCard = this.selectedGiftCard === id ? undefined : id;
    if (this.selectedGiftCard && isEnteredOnPage(id)) void this.showAddCardDialog(id);
  }

  protected wrongAmountError(id: PaymentMethodId): string | undefined {
    const { amount, balance } = this.entry(id);
    if (balance && (amount ?? 0) > balance) return 'amount_exceeds_balance';
    return (amount ?? 0) > this.balanceToBePayed ? 'wrong_gift_card_amount_error' : undefined;
  }

  protected isDisableRedeemBtn(id: PaymentMethodId): boolean {
    const { amount, balance } = this.entry(id);
    return !balance || !amount || amount < 0 || !!this.wrongAmountError(id);
  }

  /** Starts a new entry for the changed number, so that the balance of the previous number isn't used for it. */
  protected resetWithNumber(id: PaymentMethodId, number: string): void {
    this.entries[id] = { number, cvv: this.entry(id).cvv };
  }

  protected isWrongNumber({ number }: Entry): boolean {
    return !!number && !/^[\d.-]+$/.test(number);
  }

  protected resetWithCvv(id: PaymentMethodId, cvv: string): void {
    this.entries[id] = { number: this.entry(id).number, cvv };
  }

  protected async checkGiftCard({ paymentMethodId: id, isCvvRequired }: (typeof this.cards)[number]): Promise<void> {
    const entry = this.entry(id);
    if (entry.isBusy || !entry.number || (isCvvRequired && !entry.cvv)) return;
    entry.errorMessage = undefined;
    entry.isBusy = true;
    try {
      const number = isCvvRequired ? entry.number + entry.cvv : entry.number;
      const { balance, token, lastFourDigits } = await this.payments.getGiftCardBalance(id, number);
      // The field for the number disappears, so the focus moves to the button "Redeem".
      if (token) prepareRemoval('.amount .button');
      Object.assign(entry, { token, lastFourDigits, balance: roundBalance(balance ?? 0) });
      entry.amount = Math.min(entry.balance!, this.balanceToBePayed);
    } catch (failure) {
      entry.errorMessage = isOutage(failure) ? 'could_not_load_balance_error_message' : 'gift_card_error_message';
    } finally {
      entry.isBusy = false;
    }
  }

  protected redeemGiftCard(id: PaymentMethodId): void {
    const { number: cardNumber, amount, token, lastFourDigits, cvv, queryTransId } = this.entry(id);
    if (isEnteredOnPage(id) && !cvv) return void (this.entry(id).isCvvMissing = true);
    if (this.isDisableRedeemBtn(id)) return;
    delete this.removed[id];
    this.redeemed[id] = {
      ...{ methodId: id, amount: amount!, cardNumber, token, lastFourDigits, cvv, queryTransId },
      paymentsNumber: 1,
    };
    delete this.entries[id];
    prepareRemoval('footer .button');
  }

  protected removeCard(id: PaymentMethodId): void {
    this.removed[id] = this.redeemed[id];
    delete this.redeemed[id];
    this.resetCardDetails(id);
  }

  protected resetCardDetails(id: PaymentMethodId): void {
    prepareRemoval();
    delete this.entries[id];
    if (isEnteredOnPage(id)) this.selectedGiftCard = undefined;
  }

  protected next(): void {
    this.dialog.hide(this.redeemed);
  }

  /**
   * Closes the dialog, and undoes the shopper's changes. There is one exception: if the shopper has entered a redeemed
   * card on its provider's page, all redeemed cards stay redeemed. Then only puts back the cards that the shopper has
   * removed.
   */
  protected close(): void {
    if (!Object.values(this.redeemed).some(({ methodId }) => isEnteredOnPage(methodId))) return this.dialog.hide();
    for (const card of Object.values(this.removed)) {
      // Puts back the removed card. If the shopper has redeemed another card since, less may be left for this card to
      // pay.
      const amount = Math.min(card.amount, this.balanceToBePayed);
      if (amount > 0) this.redeemed[card.methodId] = { ...card, amount };
    }
    this.next();
  }

  /** Opens the provider's own page, on which the shopper enters the card. */
  private async showAddCardDialog(id: PaymentMethodId): Promise<void> {
    const entry = this.entry(id);
    if (entry.isBusy || entry.token || this.redeemed[id] || !this.balanceToBePayed) return;
    entry.isBusy = true;
    entry.errorMessage = undefined;
    try {
      const options = await this.stored.offerAddressForBilling(this.addressDetails());
      const answer = await (id === FINITI
        ? this.payments.addFinitiCard(options)
        : this.payments.addMaxGiftCard(options));
      if (!answer?.paymentData) return;
      const { token, cardNumber: number, lastFourDigits, queryTransId, balance } = answer.paymentData;
      Object.assign(entry, { token, number, lastFourDigits, queryTransId, amount: this.balanceToBePayed });
      if (balance !== undefined) {
        entry.balance = roundBalance(balance);
        entry.amount = Math.min(entry.balance, this.balanceToBePayed);
      } else if (id === FINITI) {
        entry.errorMessage = 'could_not_load_balance_error_message';
      }
    } catch (failure) {
      // If there is no reason, the shopper has cancelled.
      if (failure) entry.errorMessage = 'gift_card_error_message';
    } finally {
      entry.isBusy = false;
      if (!entry.token && !entry.errorMessage) this.selectedGiftCard = undefined;
    }
  }
}

/** Whether the shopper enters this kind of card on its provider's page instead of in this dialog. */
function isEnteredOnPage(id: PaymentMethodId): boolean {
  return id === MAX_GIFT_CARD || id === FINITI;
}
