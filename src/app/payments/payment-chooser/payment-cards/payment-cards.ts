import { Component, inject, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { CardNumber } from '../../../account/payment-methods/card-number';
import { ChosenArea } from '../../../areas/chosen-area';
import type { CreditCard } from '../../../account/types';
import { Session } from '../../../account/session';
import { User } from '../../../account/user';
import { Cart } from '../../../cart/cart';
import { Config } from '../../../frame/config/config';
import { FILTERS } from '../../../frame/filters/filters';
import { QvIcon } from '../../../frame/icons/icon';
import { quietly } from '../../../frame/quietly';
import { TypedAs } from '../../../frame/widgets/typed-as';
import { CREDIT_CARD_TYPES } from '../../enums';
import type { AddressDetails, ValidationResult } from '../../../checkout/types';
import { CvvPicture } from '../../fields/cvv-picture';
import { FieldHelp } from '../../fields/field-help';
import { isCvv } from '../../fields/cvv';
import { preselectNewOrStored } from '../default-choice';
import { StoredCards } from '../../stored-cards';
import type { PaymentDetails } from '../../types';
import { Missing } from '../missing';

/** Lists the shopper's stored credit cards. The shopper chooses one to pay with, or adds a new one. */
@Component({
  selector: 'payment-cards',
  imports: [CardNumber, CvvPicture, FILTERS, FieldHelp, FormsModule, Missing, QvIcon, TypedAs],
  templateUrl: './payment-cards.html',
  styleUrl: './payment-cards.scss',
})
export class PaymentCards {
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly session = inject(Session);
  private readonly stored = inject(StoredCards);
  protected readonly user = inject(User).settings;

  readonly details = input.required<PaymentDetails>();
  /** The delivery address. The shopper may use it as the billing address of a new card. */
  readonly addressDetails = input<AddressDetails>();
  readonly heading = input.required<string>();
  /** The retailer's own text for the button that adds a card. */
  readonly addText = input<string>();
  /** Why the shopper can't continue to the next step. */
  readonly problem = input<ValidationResult>();

  protected isAdding = false;
  protected isCvvLeft = false;

  protected readonly clubName = this.config.retailer!.loyaltyClubDriver?.name;
  protected readonly instalments = Array.from(
    { length: Number(this.chosen.getBranchSettings().paymentsNumber) || 1 },
    (_, index) => index + 1,
  );

  protected get cvvText(): string {
    const { language, retailer } = this.config;
    return retailer!.settings.cvvDescriptionTextReplacement?.[language.id] || 'hover description for cvv';
  }

  protected isChosen(card: CreditCard): boolean {
    return card.id === this.details().creditCard?.id;
  }

  protected hasInstalments({ cardType }: CreditCard): boolean {
    return this.instalments.length > 1 && cardType !== CREDIT_CARD_TYPES.DIRECT;
  }

  protected get showsCvvProblem(): boolean {
    return (this.isCvvLeft || this.problem()?.selector === '#cvv') && !isCvv(this.details().cvv);
  }

  protected chooseCreditCard(card: CreditCard): void {
    const details = this.details();
    Object.assign(details, { creditCard: card, cvv: '' });
    if (!this.hasInstalments(card)) details.paymentsNumber = 1;
    this.isCvvLeft = false;
  }

  /**
   * Moves the focus to the CVV field, if there is one, after a card was added. The shopper has entered the CVV on the
   * card's page, but that page doesn't pass it on.
   */
  private focusCvvField(): void {
    this.isCvvLeft = false;
    // Waits until the new card is visible. Leaves the focus where it is if the shopper is typing in another field.
    setTimeout(() => {
      if (!document.activeElement?.matches('input, textarea, select')) document.getElementById('cvv')?.focus();
    });
  }

  protected async addNewCard(): Promise<void> {
    if (this.isAdding) return;
    this.isAdding = true;
    try {
      const add = () =>
        preselectNewOrStored(this.stored.addCreditCard(this.addressDetails()), this.details(), this.user);
      const clubCard = () => this.session.getUserLoginData()?.loyaltyClubCardId;
      const before = clubCard();
      const { creditCard } = this.details();
      // A new card of the loyalty club would reload the page, and what the shopper has entered for the order would be
      // lost.
      await this.session.runWithoutReload(add);
      if (clubCard() !== before) quietly(this.cart.forceUpdate());
      if (this.details().creditCard?.id !== creditCard?.id) this.focusCvvField();
    } catch (reason) {
      // If there is no reason, the shopper has cancelled.
      if (reason) throw reason;
    } finally {
      this.isAdding = false;
    }
  }
}
