import { NgTemplateOutlet } from '@angular/common';
import { Component, OnInit, booleanAttribute, inject, input } from '@angular/core';
import { Cart } from '../../../cart/cart';
import type { Product } from '../../../product/product';
import { Config } from '../../../frame/config/config';
import { FILTERS } from '../../../frame/filters/filters';
import { QvIcon } from '../../../frame/icons/icon';
import type { Special } from '../../../product/special';
import { SpecialDetailsDialog } from '../special-details-dialog';
import { SaleIconKind, chooseSpecial, saleIconKind } from './kind';

/** The badge of a special, or of the best special of a product, in the older design of promotions. */
@Component({
  selector: 'qv-sale-icon',
  imports: [FILTERS, NgTemplateOutlet, QvIcon],
  templateUrl: './sale-icon.html',
  styleUrl: './sale-icon.scss',
})
export class QvSaleIcon implements OnInit {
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
  protected specialToShow?: Special;
  protected saleIcon?: SaleIconKind;
  protected readonly suffixes = { he: '-he' };

  ngOnInit(): void {
    const ofProduct = chooseSpecial(this.product()?.branch?.specials ?? [], this.config.showCouponsSpecials);
    this.specialToShow = ofProduct ?? this.productSpecial() ?? this.special();
    if (!this.specialToShow) return;
    this.saleIcon = saleIconKind(this.specialToShow, this.specialToShow === this.special(), this.product());
  }

  /** Something more in the cart would bring the special. */
  protected reminder() {
    return this.cart.specialReminders.onProducts?.[this.specialToShow!.id];
  }

  protected isChanged(): boolean {
    const id = this.product()?.id;
    return id !== undefined && id in this.cart.changedProducts;
  }

  protected showSpecialDetails(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
    this.details.show(this.specialToShow!.id, this.reminder()?.showProductsFrom).catch(() => undefined);
  }
}
