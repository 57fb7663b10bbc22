import { Component, inject } from '@angular/core';
import { DataLayer } from '../../analytics/data-layer';
import { SpecialDetailsDialog } from '../../catalog/specials/special-details-dialog';
import { FILTERS } from '../../frame/filters/filters';
import { QvIcon } from '../../frame/icons/icon';
import { quietly } from '../../frame/quietly';
import { Cart } from '../../cart/cart';
import type { SpecialReminder } from '../../cart/types';

/**
 * Lists the specials that the cart has earned or nearly earned. Shows only the first one until the shopper expands the
 * list.
 */
@Component({
  selector: 'qv-cart-reminders',
  imports: [FILTERS, QvIcon],
  templateUrl: './cart-reminders.html',
  styleUrl: './cart-reminders.scss',
})
export class CartReminders {
  private readonly cart = inject(Cart);
  private readonly dataLayer = inject(DataLayer);
  private readonly details = inject(SpecialDetailsDialog);
  protected isExpanded = false;

  protected get reminders(): [id: string, reminder: SpecialReminder][] {
    return Object.entries(this.cart.specialReminders.inCart ?? {});
  }

  protected titleOf({ awarded, isUsedRemainder, showProductsFrom }: SpecialReminder): string {
    if (!awarded) return 'special_reminder_bubble_title';
    // If a benefit has been chosen already, the title doesn't ask for one, though the shopper can still choose another.
    const isToChoose = showProductsFrom && !isUsedRemainder;
    return isToChoose ? 'Select your benefit' : 'special_reminder_awarded_bubble_title';
  }

  protected toggle(): void {
    this.isExpanded = !this.isExpanded;
    if (this.isExpanded) this.dataLayer.recordButtonClick('Expand Cart Special Reminders');
  }

  protected openSpecial(id: string, { showProductsFrom }: SpecialReminder): void {
    quietly(this.details.show(Number(id), showProductsFrom));
  }
}
