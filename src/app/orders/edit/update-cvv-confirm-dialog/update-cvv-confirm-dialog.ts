import { NgTemplateOutlet } from '@angular/common';
import { Component, OnInit, booleanAttribute, inject, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { CardNumber } from '../../../account/payment-methods/card-number';
import { ChosenArea } from '../../../areas/chosen-area';
import type { CreditCard } from '../../../account/types';
import { User } from '../../../account/user';
import { Cart } from '../../../cart/cart';
import { feeIncluded, priceWithFee } from '../../../cart/shown-price';
import { Config } from '../../../frame/config/config';
import { OpenDialog } from '../../../frame/dialogs/open-dialog';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../../frame/filters/filters';
import { QvIcon } from '../../../frame/icons/icon';
import { TypedAs } from '../../../frame/widgets/typed-as';
import { isCvv } from '../../../payments/fields/cvv';
import { slotText } from '../../slot-text';
import { OrderEdit } from '../order-edit';

/** The card that pays a changed order. Held in memory only: it has the card's code. */
export interface CardConfirmation {
  creditCard?: CreditCard;
  /** What the shopper has read of the order's costs. */
  price: number;
  cvv: string;
  paymentsNumber: number;
  /** The shopper confirmed the card. */
  proceedToCheckout: boolean;
  /** The shopper wants another card first, and then to be asked again. */
  popupAgain: boolean;
}

/** Has the shopper confirm the card of a changed order with its code. Closes with a `CardConfirmation`. */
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
  /** Of the card that pays the order so far. */
  readonly lastFourDigits = input<string>();
  /** Only that card can be charged. */
  readonly isFixed = input(false);
  /** Without the checkout's heading, and with the way back first. No screen asks for it so far. */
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
  /** The shopper has wanted to go on with the code as it was. */
  private isSent = false;
  /** Where the order is moved. */
  protected readonly newTime = this.edit.slot && slotText({ ...this.edit.order, ...this.edit.slot });
  protected readonly feeIncluded = feeIncluded(this.config, this.chosen, this.cart);
  protected readonly club = this.config.retailer?.loyaltyClubDriver?.name;
  protected readonly cvvText =
    this.config.retailer?.settings.cvvDescriptionTextReplacement?.[this.config.language.id] ||
    "The three-digit CVV number is printed on the signature panel on the back of the card immediately after the card's account number";

  ngOnInit(): void {
    this.setCards(this.user.settings.creditCards);
    this.user.getUserSettings(true).then(
      ({ creditCards = [] }) => {
        // What is typed already stays, unless there is something new.
        if (!this.isFixed() && JSON.stringify(creditCards) !== JSON.stringify(this.creditCards)) {
          this.setCards(creditCards);
        }
      },
      () => undefined,
    );
  }

  protected get problem(): string {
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

  private setCards(stored: CreditCard[] = []): void {
    const digits = this.lastFourDigits() ?? '';
    const current = stored.find(({ lastFourDigits }) => lastFourDigits === digits);
    // The shopper may have removed it from the account since.
    const own = { id: 0, lastFourDigits: digits, ...current, isActive: true };
    this.creditCards = this.isFixed() ? [own] : [...stored];
    this.summaryData.cvv = '';
    this.summaryData.creditCard = this.isFixed() ? own : (current ?? stored[0]);
  }

  private close(outcome: Partial<CardConfirmation>): void {
    this.dialog.hide({ ...this.summaryData, ...outcome });
  }
}
