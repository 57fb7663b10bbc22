import { Injectable, inject } from '@angular/core';
import { Events } from '../frame/events';
import { isWeightQuantity } from '../product/sale-unit';
import { CartExchange } from './sync/cart-exchange';
import type { CartLine } from './types';

/**
 * Reports to analytics what is added to the cart and removed from it. The reported quantities are whole numbers. So if
 * a product is sold only by weight, its quantity is multiplied by 1000, for example from kilograms to grams.
 * `reportAdded` does this for all weighed products, even if they are bought by unit.
 */
@Injectable({ providedIn: 'root' })
export class QuantityRecords {
  private readonly events = inject(Events);
  private readonly server = inject(CartExchange);

  reportAdded(line: CartLine, source?: string): void {
    this.emitAdded(line, line.quantity, line.product.isWeighable, source);
  }

  /** Reports by how much the shopper has just changed a line's quantity. */
  reportChange(line: CartLine): void {
    const { product, oldQuantity, quantity } = line;
    const more = oldQuantity ? quantity - oldQuantity : 0;
    if (more > 0) this.emitAdded(line, more, isWeightQuantity(product), 'update');
    else if (more < 0 && product.branch) this.emitRemoved(line, -more);
    line.oldQuantity = quantity;
  }

  /** Call this just before a line is removed. Reports a reduction of its quantity that wasn't reported yet. */
  reportBeforeRemoval(line: CartLine): void {
    const less = line.oldQuantity - line.quantity;
    if (less > 0) this.emitRemoved(line, less);
    line.oldQuantity = line.quantity;
  }

  private emitAdded({ product }: CartLine, more: number, isWeight?: boolean, sourceValue?: string): void {
    const { id: productId, branch } = product;
    if (!branch) return;
    const scale = isWeight ? 1000 : 1;
    this.events.emit('cart.lines.added', {
      productId,
      quantity: Math.round(more * scale),
      unitPrice: (branch.regularPrice ?? 0) / scale,
      sourceType: 'internal',
      sourceValue,
      cartId: this.server.cartId,
    });
  }

  private emitRemoved({ product }: CartLine, less: number): void {
    const quantity = Math.round(less * (isWeightQuantity(product) ? 1000 : 1));
    this.events.emit('cart.lines.removed', { productId: product.id, quantity, cartId: this.server.cartId });
  }
}
