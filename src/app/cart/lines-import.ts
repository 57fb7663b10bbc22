import { DestroyRef, Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { ignoreQuickTaps } from '../frame/dialogs/second-tap';
import { convertQuantity } from '../product/sale-unit';
import { AgeCheck } from './age-check';
import { Cart } from './cart';
import { keyByLine } from './line';
import type { NewLine } from './types';

/** Adds several lines to the cart at once, for example those of a shopping list, an order or another site. */
@Injectable({ providedIn: 'root' })
export class LinesImport {
  private readonly ageCheck = inject(AgeCheck);
  private readonly cart = inject(Cart);
  private readonly state = inject(StateService);

  /**
   * Adds the lines, and waits until the shopper has answered the age dialogs, if there are any. If the lines would
   * exceed a limit for heavy packages, opens a dialog instead, and returns false.
   */
  async addWithinLimits(lines: NewLine[], source: string, skipActiveProductsValidation?: boolean): Promise<boolean> {
    const wanted = lines.map(line => this.convertToCartUnit(line));
    if (this.cart.checkHeavyLimitBeforeAddLines(wanted)) return false;
    // Ignores the second tap of a double tap, so that the lines are added only once.
    ignoreQuickTaps();
    await this.cart.addLines(wanted, { source, skipActiveProductsValidation });
    await this.ageCheck.allAnswered;
    return true;
  }

  /** Adds the lines. If that succeeds, opens the cart, unless the shopper has left `screen` meanwhile. */
  async addAndOpenCart(lines: NewLine[], source: string, screen: DestroyRef): Promise<void> {
    const isAdded = await this.addWithinLimits(lines, source).catch(() => false);
    if (isAdded && !screen.destroyed && !this.state.transition) void this.state.go('app.cart');
  }

  /**
   * Converts the quantity to pieces or weight, whichever the cart uses for this product, because the two can't be added
   * up.
   */
  private convertToCartUnit(line: NewLine): NewLine {
    const held = this.cart.lines[keyByLine(line)];
    const soldBy = (!held?.removed && held?.soldBy) || line.soldBy;
    return { ...line, quantity: convertQuantity(soldBy, line), soldBy };
  }
}
