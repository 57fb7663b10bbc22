import { NgTemplateOutlet } from '@angular/common';
import { Component, booleanAttribute, computed, inject, input } from '@angular/core';
import { Cart } from '../../../cart/cart';
import type { Product } from '../../../product/product';
import { Config } from '../../../frame/config/config';
import { FILTERS } from '../../../frame/filters/filters';
import { QvIcon } from '../../../frame/icons/icon';
import { quietly } from '../../../frame/quietly';
import type { Special } from '../../../product/special';
import { specialsOf } from '../../../product/running-specials';
import { specialName } from '../../../product/special-texts';
import { SpecialDetailsDialog } from '../special-details-dialog';
import { chooseSpecial, reminderTextKey, saleIconKind } from './kind';

/**
 * The badge of a special, or of one of a product's specials (see `chooseSpecial`). It belongs to the older design of
 * promotions.
 */
@Component({
  selector: 'qv-sale-icon',
  imports: [FILTERS, NgTemplateOutlet, QvIcon],
  templateUrl: './sale-icon.html',
  styleUrl: './sale-icon.scss',
})
export class QvSaleIcon {
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly details = inject(SpecialDetailsDialog);
  readonly product = input<Product>();
  /** A special from a list of specials. It has more data than the specials of a product. */
  readonly special = input<Special>();
  /** One of a product's specials, chosen by the parent component. */
  readonly productSpecial = input<Special>();
  /** Whether to show only the icon, without a button and without texts such as "You're close to an offer!". */
  readonly withoutActions = input(false, { transform: booleanAttribute });
  /** Whether to show the specials for a whole case of the product, instead of those for single units. */
  readonly isCase = input(false, { transform: booleanAttribute });
  protected readonly specialToShow = computed(() => {
    const product = this.product();
    const ofProduct = product && chooseSpecial(specialsOf(product, this.isCase()), this.config.showCouponsSpecials);
    return ofProduct ?? this.productSpecial() ?? this.special();
  });
  protected readonly saleIcon = computed(() => {
    const special = this.specialToShow();
    return special && saleIconKind(special, special === this.special(), this.product());
  });
  protected readonly reminderText = reminderTextKey;
  protected readonly suffixes = { he: '-he' };

  /** The special's name. It is the button's title, because most badges show only an icon. */
  protected get name(): string {
    return specialName(this.specialToShow()!);
  }

  /** The back end's reminder for the special. Undefined if the cart contains none of the special's products. */
  protected reminder() {
    return this.cart.specialReminders.onProducts?.[this.specialToShow()!.id];
  }

  protected isChanged(): boolean {
    const id = this.product()?.id;
    return id !== undefined && id in this.cart.changedProducts;
  }

  protected showSpecialDetails(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
    quietly(this.details.show(this.specialToShow()!.id, this.reminder()?.showProductsFrom));
  }
}
