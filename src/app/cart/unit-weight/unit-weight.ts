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
    /** The shopper changed how a line's product is sold. */
    setSoldBy: { cartLine: Pick<CartLine, 'soldBy'>; source?: string };
  }
}

/** A cart line, or an item of a list that stands in its place. */
type Item = Pick<CartLine, 'soldBy'> & { product?: Product; quantity?: number; oldQuantity?: number };

/** Switches a product that is sold by unit and by weight between the two. */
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
  host: { class: 'segments' },
})
export class QvUnitWeight implements DoCheck {
  private readonly events = inject(Events);
  private readonly cart = inject(Cart);
  protected readonly config = inject(Config);
  protected readonly translate = translate;
  protected readonly name = name;
  readonly product = input.required<Product>();
  readonly cartLine = input<Item>();
  /** Takes the step over when it answers true. */
  readonly onUnit = input<() => boolean | void>();
  readonly onWeight = input<() => boolean | void>();
  /** How analytics calls the place. */
  readonly source = input<string>();

  /** Another device may have changed the line: its product, wherever it shows, follows. */
  ngDoCheck(): void {
    const product = this.product();
    const soldBy = this.cartLine()?.soldBy;
    // Once this round is done: the price above has been checked already.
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
    this.sellBy('Unit');
  }

  protected onWeightClick(): void {
    if (this.onWeight()?.() || this.mode !== 'Unit') return;
    this.sellBy('Weight');
  }

  private sellBy(soldBy: SoldBy): void {
    const cartLine = this.cartLine();
    this.product().soldBy = soldBy;
    if (!cartLine) return;
    cartLine.soldBy = soldBy;
    if (cartLine.product) cartLine.product.soldBy = soldBy;
    this.events.emit('setSoldBy', { cartLine, source: this.source() });
    const line = Object.values(this.cart.lines).find(each => each === cartLine);
    if (!line) return;
    // The same number means another amount now.
    this.cart.preview(line, true);
    this.cart.quantityChanged(line);
  }
}
