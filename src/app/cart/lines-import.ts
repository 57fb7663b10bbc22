import { DestroyRef, Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { stopSecondTap } from '../frame/dialogs/second-tap';
import { amountAs } from '../product/sale-unit';
import { AgeCheck } from './age-check';
import { Cart } from './cart';
import { keyByLine } from './line';
import type { NewLine } from './types';

/** Puts many lines into the cart at once: those of a list, of an order or of another site. */
@Injectable({ providedIn: 'root' })
export class LinesImport {
  private readonly ageCheck = inject(AgeCheck);
  private readonly cart = inject(Cart);
  private readonly state = inject(StateService);

  /** False when the cart mustn't hold so much, of which the shopper is told. */
  async add(lines: NewLine[], source: string, skipActiveProductsValidation?: boolean): Promise<boolean> {
    const wanted = lines.map(line => this.asInCart(line));
    if (this.cart.checkHeavyLimitBeforeAddLines(wanted)) return false;
    // A double tap wants it once.
    stopSecondTap();
    await this.cart.addLines(wanted, { source, skipActiveProductsValidation });
    await this.ageCheck.answered;
    return true;
  }

  /** The cart opens then, unless the shopper has left the screen meanwhile. */
  async addAndOpenCart(lines: NewLine[], source: string, screen: DestroyRef): Promise<void> {
    const isAdded = await this.add(lines, source).catch(() => false);
    if (isAdded && !screen.destroyed && !this.state.transition) void this.state.go('app.cart');
  }

  /** Pieces don't add up with kilograms: the cart's way of counting the product holds. */
  private asInCart(line: NewLine): NewLine {
    const held = this.cart.lines[keyByLine(line)];
    const soldBy = (!held?.removed && held?.soldBy) || line.soldBy;
    return { ...line, quantity: amountAs(soldBy, line), soldBy };
  }
}
