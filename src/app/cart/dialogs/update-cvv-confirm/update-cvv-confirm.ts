import { Component, OnInit, inject, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import type { CreditCard } from '../../../account/types';
import { User } from '../../../account/user';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../../frame/filters/filters';
import { QvIcon } from '../../../frame/icons/icon';
import type { Order } from '../../../orders/types';
import { Cart } from '../../cart';
import { isEmptyObjectWithDelivery } from '../../line';

/** The card with which the shopper pays for a changed order. */
export interface CardConfirmation {
  creditCard: CreditCard;
  cvv: string;
}

/** Asks for the card of a changed order and its CVV. Closes with them, with "addCard", or with nothing. */
@Component({
  selector: 'qv-update-cvv-confirm',
  imports: [FILTERS, FormsModule, QvDialog, QvIcon],
  templateUrl: './update-cvv-confirm.html',
  styleUrl: './update-cvv-confirm.scss',
})
export class UpdateCvvConfirm implements OnInit {
  private readonly cart = inject(Cart);
  protected readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly own = this.design.activeDialog;
  private readonly user = inject(User);
  readonly order = input.required<Order>();

  protected creditCards: CreditCard[] = [];
  protected creditCard?: CreditCard;
  protected cvv = '';
  protected problem = '';

  async ngOnInit(): Promise<void> {
    this.show(this.user.settings.creditCards);
    const { creditCards } = await this.user.getUserSettings(true);
    if (creditCards?.length !== this.creditCards.length) this.show(creditCards);
  }

  private show(cards: CreditCard[] = []): void {
    const { lastFourDigits } = this.order().paymentData?.mainPayment ?? {};
    this.creditCards = cards;
    this.creditCard = cards.find(card => card.lastFourDigits === lastFourDigits) ?? cards[0];
  }

  protected get total(): number {
    const { finalPriceForViewWithDeliveryFee, finalPriceForView } = this.cart.total;
    return (!this.isEmpty && finalPriceForViewWithDeliveryFee) || finalPriceForView;
  }

  /** The text that says which fee the price includes, if it does. */
  protected get feeIncluded(): string | undefined {
    const { config } = this;
    const type = config.getBranchArea()?.deliveryTypeId;
    const isShown = config.retailer?.settings.includeDeliveryFeeInCart === 'true' && config.deliveryAreaPrice;
    return isShown && type && !this.isEmpty ? `includes_delivery_type_${type}_fee` : undefined;
  }

  private get isEmpty(): boolean {
    return isEmptyObjectWithDelivery(this.cart.lines);
  }

  protected chooseCreditCard(card: CreditCard): void {
    if (!card.isActive) return this.showAddCardDialog();
    if (card !== this.creditCard) this.cvv = '';
    this.creditCard = card;
  }

  protected showAddCardDialog(): void {
    this.design.hide('addCard', this.own);
  }

  protected confirmUpdate(): void {
    const { creditCard, cvv } = this;
    const isRight = /^\d{3,4}$/.test(cvv.trim());
    this.problem = isRight ? '' : 'CVV Should not be empty and should have at least 3 digits';
    if (!isRight || !creditCard?.isActive) return;
    this.design.hide({ creditCard, cvv: cvv.trim() } satisfies CardConfirmation, this.own);
  }

  protected closeDialog(): void {
    this.design.hide(undefined, this.own);
  }
}
