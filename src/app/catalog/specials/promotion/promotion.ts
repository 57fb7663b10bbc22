import { Component, ElementRef, booleanAttribute, computed, inject, input } from '@angular/core';
import { Cart } from '../../../cart/cart';
import type { Product } from '../../../product/product';
import type { SpecialReminder } from '../../../cart/types';
import { Config } from '../../../frame/config/config';
import { TranslatePipe } from '../../../frame/filters/translate';
import { quietly } from '../../../frame/quietly';
import { filterProductSpecials } from '../../../product/running-specials';
import { chooseSpecial, reminderTextKey } from '../sale-icon/kind';
import type { Special } from '../../../product/special';
import { SpecialDetailsDialog } from '../special-details-dialog';
import { specialAudience, specialTag } from '../../../product/special-texts';
import { OpenTooltip } from './open-tooltip';
import { PromotionTooltip } from './promotion-tooltip';
import { SpecialText } from './special-text';

/**
 * The badge of a special, or of one of a product's specials (see `chooseSpecial`). A tap on it explains the product's
 * specials one by one. The product's own page shows all the explanations instead (`isProduct`).
 */
@Component({
  selector: 'qv-promotion',
  imports: [PromotionTooltip, SpecialText, TranslatePipe],
  templateUrl: './promotion.html',
  styleUrl: './promotion.scss',
  host: { '[id]': 'promotionId()', class: 'promotion-wrapper' },
})
export class QvPromotion {
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly details = inject(SpecialDetailsDialog);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  protected readonly open = inject(OpenTooltip);

  readonly product = input<Product>();
  readonly special = input<Special>();
  /** Whether to show the specials of the product's case. */
  readonly isCase = input(false, { transform: booleanAttribute });
  /** Whether this is on the product's own page. */
  readonly isProduct = input(false, { transform: booleanAttribute });
  /**
   * Whether this is on a special's tile. Then the badge isn't a button, because a tap on the tile opens the special.
   */
  readonly isSpecial = input(false, { transform: booleanAttribute });
  /** Whether this is on a small tile in a strip, as on the home screen. Such tiles show no reminder. */
  readonly isHomeProduct = input(false, { transform: booleanAttribute });
  readonly isHomeSpecial = input(false, { transform: booleanAttribute });
  /** Whether to leave out the reminder of what the shopper still has to do for the special. */
  readonly withoutActions = input(false, { transform: booleanAttribute });
  readonly qvTabindex = input(0);

  protected readonly promotionId = computed(() => `promotion_tooltip_${(this.product() ?? this.special())?.id}`);
  protected readonly specials = computed(() => {
    const [product, special] = [this.product(), this.special()];
    if (product) return filterProductSpecials(this.isCase() ? product.branch?.case : product.branch);
    return special ? [special] : [];
  });
  protected readonly specialToShow = computed(
    () => (this.product() && chooseSpecial(this.specials(), this.config.showCouponsSpecials)) ?? this.special(),
  );
  protected readonly audience = specialAudience;
  protected readonly reminderText = reminderTextKey;
  protected readonly tag = specialTag;

  protected get isHome(): boolean {
    return this.isHomeProduct() || this.isHomeSpecial();
  }

  /** The back end's reminder for the special. Undefined if the cart contains none of the special's products. */
  protected get reminder(): SpecialReminder | undefined {
    const special = this.specialToShow();
    return this.withoutActions() || !special ? undefined : this.cart.specialReminders.onProducts?.[special.id];
  }

  protected get isChanged(): boolean {
    const id = this.product()?.id;
    return id !== undefined && id in this.cart.changedProducts;
  }

  protected showSpecialDetails(event: Event): void {
    stopEvent(event);
    quietly(this.details.show(this.specialToShow()!.id, this.reminder?.showProductsFrom));
  }

  protected toggleTooltip(event: Event): void {
    stopEvent(event);
    this.open.badge = this;
  }

  protected closeTooltip(): void {
    if (this.open.badge !== this) return;
    this.open.badge = undefined;
    setTimeout(() => this.element.querySelector<HTMLElement>('.text')?.focus({ preventScroll: true }));
  }
}

/** Keeps the tap from also opening the tile around the badge. */
function stopEvent(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}
