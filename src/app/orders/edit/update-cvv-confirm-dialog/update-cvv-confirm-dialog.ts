import { NgTemplateOutlet } from '@angular/common';
import { Component, OnInit, booleanAttribute, inject, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { CardNumber } from '../../../account/payment-methods/card-number';
import { ChosenArea } from '../../../areas/chosen-area';
import type { CreditCard } from '../../../account/types';
import { User } from '../../../account/user';
import { Cart } from '../../../cart/cart';
import { includedFeeKey, priceWithFee } from '../../../cart/shown-price';
import { Config } from '../../../frame/config/config';
import { OpenDialog } from '../../../frame/dialogs/open-dialog';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../../frame/filters/filters';
import { QvIcon } from '../../../frame/icons/icon';
import { TypedAs } from '../../../frame/widgets/typed-as';
import { isCvv } from '../../../payments/fields/cvv';
import { slotText } from '../../slot-text';
import { OrderEdit } from '../order-edit';

/** The card that pays for a changed order. Never store this on the device, because it contains the card's CVV. */
export interface CardConfirmation {
  creditCard?: CreditCard;
  /** The price that the dialog has shown to the shopper. */
  price: number;
  cvv: string;
  paymentsNumber: number;
  /** Whether the shopper has confirmed the card. */
  proceedToCheckout: boolean;
  /**
   * Whether the shopper wants to add or activate a card first, so that the caller opens this dialog again afterwards.
   */
  popupAgain: boolean;
}

/** Asks the shopper to confirm the card that pays for a changed order, by its CVV. Closes with a `CardConfirmation`. */
@Component({
  selector: 'qv-update-cvv-confirm-dialog',
  imports: [CardNumber, FILTERS, FormsModule, NgTemplateOutlet, QvDialog, QvIcon, TypedAs],
  templateUrl: './update-cvv-confirm-dialog.html',
  styleUrl: './update-cvv-confirm-dialog.scss',
})
export class UpdateCvvConfirmDialog implements OnInit {
  private readonly chosen = inject(ChosenArea);
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly dialog = inject(OpenDialog);
  private readonly edit = inject(OrderEdit);
  private readonly user = inject(User);
  /** The last four digits of the card that has paid for the order so far. */
  readonly lastFourDigits = input<string>();
  /** Whether only the card with these `lastFourDigits` can be charged. */
  readonly isFixed = input(false);
  /** Whether to hide the heading “Checkout”, and to show “Back to cart” first. No screen sets this so far. */
  readonly isPlain = input(false, { transform: booleanAttribute });

  protected creditCards: CreditCard[] = [];
  protected readonly price = priceWithFee(this.cart);
  protected readonly summaryData: CardConfirmation = {
    price: this.price,
    cvv: '',
    paymentsNumber: 1,
    proceedToCheckout: false,
    popupAgain: false,
  };
  /** Whether the shopper has tried to confirm the chosen card without a valid CVV. Before that, no message is shown. */
  private isSent = false;
  /** The order's new slot, if the shopper has chosen one. */
  protected readonly newTime = this.edit.slot && slotText({ ...this.edit.order, ...this.edit.slot });
  protected readonly feeIncluded = includedFeeKey(this.config, this.chosen, this.cart);
  protected readonly club = this.config.retailer?.loyaltyClubDriver?.name;
  protected readonly cvvText =
    this.config.retailer?.settings.cvvDescriptionTextReplacement?.[this.config.language.id] ||
    "The three-digit CVV number is printed on the signature panel on the back of the card immediately after the card's account number";

  ngOnInit(): void {
    this.setCardsAndClearCvv(this.user.settings.creditCards);
    this.user.getUserSettings(true).then(
      ({ creditCards = [] }) => {
        // Only if the cards have changed, because this clears the CVV that the shopper may have typed.
        if (!this.isFixed() && JSON.stringify(creditCards) !== JSON.stringify(this.creditCards)) {
          this.setCardsAndClearCvv(creditCards);
        }
      },
      () => undefined,
    );
  }

  protected get cvvProblem(): string {
    const isWrong = this.isSent && !isCvv(this.summaryData.cvv);
    return isWrong ? 'CVV should not be empty and should have at least 3 digits' : '';
  }

  protected chooseCreditCard(card: CreditCard): void {
    Object.assign(this.summaryData, { creditCard: card, cvv: '' });
    this.isSent = false;
  }

  protected showAddCardDialog(): void {
    this.close({ popupAgain: true });
  }

  protected confirmUpdate(): void {
    if (!this.summaryData.creditCard?.isActive) return this.showAddCardDialog();
    if (isCvv(this.summaryData.cvv)) return this.close({ proceedToCheckout: true });
    this.isSent = true;
    document.getElementById('cvv')?.focus();
  }

  protected closeDialog(): void {
    this.close({});
  }

  private setCardsAndClearCvv(stored: CreditCard[] = []): void {
    const digits = this.lastFourDigits() ?? '';
    const current = stored.find(({ lastFourDigits }) => lastFourDigits === digits);
    // If the shopper has removed the order's card from their account, only its last four digits are known.
    const own = { id: 0, lastFourDigits: digits, ...current, isActive: true };
    this.creditCards = this.isFixed() ? [own] : [...stored];
    this.summaryData.cvv = '';
    this.summaryData.creditCard = this.isFixed() ? own : (current ?? stored[0]);
  }

  private close(outcome: Partial<CardConfirmation>): void {
    this.dialog.hide({ ...this.summaryData, ...outcome });
  }
}
