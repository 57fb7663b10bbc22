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
import { chooseSpecial, reminderText, saleIconKind } from './kind';

/** The badge of a special, or of the best special of a product, in the older design of promotions. */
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
  /** With all its levels. */
  readonly special = input<Special>();
  /** Chosen by the host among a product's. */
  readonly productSpecial = input<Special>();
  /** No tap and no reminder. */
  readonly withoutActions = input(false, { transform: booleanAttribute });
  /** Takes those of the product's case. */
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
  protected readonly reminderText = reminderText;
  protected readonly suffixes = { he: '-he' };

  /** Most badges are only a picture. */
  protected get name(): string {
    return specialName(this.specialToShow()!);
  }

  /** How far the cart is towards the special. */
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
