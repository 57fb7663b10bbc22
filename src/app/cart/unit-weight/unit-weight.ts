import { Component, DoCheck, inject, input } from '@angular/core';
import { Config } from '../../frame/config/config';
import { Events } from '../../frame/events';
import { name } from '../../frame/filters/name';
import { translate } from '../../frame/filters/translate';
import { Cart } from '../cart';
import type { Product, SoldBy } from '../../product/product';
import type { CartLine } from '../types';

declare module '../../frame/events' {
  interface AppEvents {
    /** The shopper has switched a line between units and weight. */
    setSoldBy: { cartLine: Pick<CartLine, 'soldBy'>; source?: string };
  }
}

/** A cart line, or an item of a shopping list. */
type Item = Pick<CartLine, 'soldBy'> & { product?: Product; quantity?: number; oldQuantity?: number };

/** Lets the shopper choose between units and weight for a product that is sold both ways. */
@Component({
  selector: 'qv-unit-weight',
  template: `
    <button type="button" [attr.aria-pressed]="mode === 'Unit'" (click)="onUnitClick()">
      {{ translate('Unit') }}
    </button>
    <button type="button" [attr.aria-pressed]="mode === 'Weight'" (click)="onWeightClick()">
      {{ name(config.defaultWeightUnitNames) }}
    </button>
  `,
  host: { class: 'segments', role: 'group', '[attr.aria-label]': "name(product().names, 'short')" },
})
export class QvUnitWeight implements DoCheck {
  private readonly events = inject(Events);
  private readonly cart = inject(Cart);
  protected readonly config = inject(Config);
  protected readonly translate = translate;
  protected readonly name = name;
  readonly product = input.required<Product>();
  readonly cartLine = input<Item>();
  /**
   * `onUnit` and `onWeight` are called when their button is tapped. If they return true, they have handled the tap, and
   * nothing else happens.
   */
  readonly onUnit = input<() => boolean | void>();
  readonly onWeight = input<() => boolean | void>();
  /** The name of this place in the app, for analytics. */
  readonly source = input<string>();

  /** Updates the product if the line was switched between units and weight elsewhere, for example on another device. */
  ngDoCheck(): void {
    const product = this.product();
    const soldBy = this.cartLine()?.soldBy;
    // Waits until the current change detection is over, because it has already checked the price, which depends on
    // `soldBy`.
    if (soldBy && soldBy !== product.soldBy) queueMicrotask(() => (product.soldBy = soldBy));
  }

  protected get mode(): SoldBy | null | undefined {
    return this.cartLine()?.soldBy || this.product().soldBy;
  }

  protected onUnitClick(): void {
    if (this.onUnit()?.() || this.mode !== 'Weight') return;
    const line = this.cartLine();
    if (line) {
      line.oldQuantity = Math.ceil(line.oldQuantity ?? 0);
      line.quantity = Math.ceil(line.quantity ?? 0);
    }
    this.switchSoldBy('Unit');
  }

  protected onWeightClick(): void {
    if (this.onWeight()?.() || this.mode !== 'Unit') return;
    this.switchSoldBy('Weight');
  }

  private switchSoldBy(soldBy: SoldBy): void {
    const cartLine = this.cartLine();
    this.product().soldBy = soldBy;
    if (!cartLine) return;
    cartLine.soldBy = soldBy;
    if (cartLine.product) cartLine.product.soldBy = soldBy;
    this.events.emit('setSoldBy', { cartLine, source: this.source() });
    const line = Object.values(this.cart.lines).find(each => each === cartLine);
    if (!line) return;
    // Passes `isTyped`, so that the new quantity replaces the back end's. They can't be merged, because the quantities
    // before and after the switch are in different units.
    this.cart.previewQuantity(line, true);
    this.cart.quantityChanged(line);
  }
}
