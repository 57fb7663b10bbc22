import { Component, DestroyRef, OnDestroy, booleanAttribute, inject, input, output } from '@angular/core';
import { isEnableSuggestion, isProductOutOfStock, isShowOutOfStock } from '../stock';
import { Config } from '../../frame/config/config';
import { AppEvents, Events } from '../../frame/events';
import { MDesign } from '../../frame/dialogs/m-design';
import { interpolate } from '../../frame/filters/interpolate';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { QvVerticalValueSlider } from '../../frame/widgets/vertical-value-slider';
import { Cart } from '../cart';
import { keyByLine } from '../line';
import { lineName, sayAmount } from '../say-amount';
import type { CartLine } from '../types';
import { Amount, SteppedLine, shownAmount, storedQuantity, typedValue } from './amount';

declare module '../../frame/events' {
  interface AppEvents {
    /** A stepper was touched. */
    'cart.change': void;
  }
}

/** A step that the owner of the line may take over. */
export class Step {
  isPrevented = false;

  /** The stepper leaves the cart alone. */
  preventCart(): void {
    this.isPrevented = true;
  }
}

type Direction = 'increase' | 'decrease';

/** A burst of taps is one change of the cart. */
const QUIET_MS = 200;
/** Many look for the next key. What they have typed so far is no quantity that they want. */
const TYPING_MS = 1500;
const TELL_AFTER = 300;

/** Plus, quantity and minus of one line. The number and the totals follow at once, the cart's rules after a short rest. */
@Component({
  selector: 'qv-line-quantity',
  imports: [QvIcon, QvVerticalValueSlider, TranslatePipe],
  templateUrl: './line-quantity.html',
  styleUrl: './line-quantity.scss',
  host: {
    '[id]': "'line_quantity_' + line().product.id",
    '[class]': 'mode()',
    '[class.removed]': 'line().removed && !isBlocked',
  },
})
export class QvLineQuantity implements OnDestroy {
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  protected readonly config = inject(Config);

  readonly line = input.required<SteppedLine>();
  /** Steps by the pack. */
  readonly isPack = input(false, { transform: booleanAttribute });
  readonly mode = input<'portrait' | 'landscape'>('portrait');
  /** At 0 the line stays, marked removed, and can be brought back. */
  readonly allowTemporaryDeletion = input(false, { transform: booleanAttribute });
  /** A tap on "-" takes the line away also at 0. */
  readonly leavesAtZero = input(false, { transform: booleanAttribute });
  readonly isInCart = input(false, { transform: booleanAttribute });
  /** How analytics calls the place. */
  readonly source = input<string>();
  /** Asked before the line changes, and `changed` once it has; an owner of lines outside the cart calls `preventCart`. */
  readonly plus = output<Step>();
  readonly minus = output<Step>();
  readonly changed = output<Step>();

  /** What the shopper found in the box that they are in. Only taps count by the pack. */
  private typing?: Amount;
  /** What is being changed, how much there was of it before, and which way the last tap went. */
  private burst?: { line: CartLine; before: number; wasStored: boolean; direction?: Direction };
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    // The cart takes it in by itself; of other lines the owner must hear.
    const hear = ({ cartLine }: AppEvents['setSoldBy']) => {
      if (cartLine === this.line() && !this.isStored()) this.changed.emit(new Step());
    };
    this.events.on('setSoldBy', hear, inject(DestroyRef));
  }

  /** A tap elsewhere may close the stepper before the burst is over: it counts all the same. */
  ngOnDestroy(): void {
    this.settle();
  }

  private isStored(line = this.line()): boolean {
    return this.cart.lines[keyByLine(line)] === line;
  }

  /** What the box shows. */
  protected get shown(): Amount {
    const line = this.line() as CartLine;
    if (!this.isInCart()) return this.amountOf(line.quantity);
    // What the server refused stays to be mended in the cart, which says beside it what holds.
    const amount = this.amountOf(line.refused?.quantity || line.quantity);
    if (isProductOutOfStock(line)) amount.value = 0;
    return amount;
  }

  /** What a tap goes on from. */
  protected get held(): Amount {
    const amount = this.amountOf(this.line().quantity);
    if (this.isPack()) amount.step *= this.line().product.branch?.packQuantity || 1;
    return amount;
  }

  private amountOf(quantity: number): Amount {
    return shownAmount(this.line(), { quantity, unit: this.typing?.unit });
  }

  protected get name(): string {
    return lineName(this.line());
  }

  /** Out of stock: it can only leave the cart. */
  protected get isBlocked(): boolean {
    const line = this.line();
    if (this.isInCart() && isProductOutOfStock(line)) return true;
    return !!isEnableSuggestion(line) && isShowOutOfStock(line);
  }

  /** In lists that keep what isn't wanted there is nothing to take away at 0. */
  protected get isAtRest(): boolean {
    const line = this.line();
    if (this.leavesAtZero()) return false;
    return !line.quantity && !line.removed && !this.isBlocked && !this.burst && !this.isStored();
  }

  plusQuantity(): void {
    const line = this.line();
    if (line.removed || this.isBlocked) return this.addLineFromRemovedProduct();
    if (this.isTakenOver(this.plus)) return sayAmount(this.line());
    // The cart has given up that line since it was drawn, and may have begun it anew.
    if (!this.isStored()) {
      line.quantity = 0;
      return this.addLineFromRemovedProduct();
    }
    const { value, step, unit } = this.held;
    const quantity = storedQuantity(value + step, unit);
    if (this.mayHold(quantity)) this.set(quantity, 'increase');
  }

  minusQuantity(): void {
    const line = this.line() as CartLine;
    const { isBlocked } = this;
    if (line.removed && !isBlocked) return this.cart.removeLine(line);
    if (isBlocked && this.cart.lines[keyByLine(line)]) this.cart.removeLine(line, true);
    if (this.isTakenOver(this.minus)) return sayAmount(line);
    if (isBlocked) return;
    if (!this.isStored()) return this.cart.minusQuantity(line);
    const { value, step, unit } = this.held;
    this.set(storedQuantity(Math.max(value - step, 0), unit), 'decrease');
  }

  protected readonly read = (text: string) => typedValue(text, this.typing!.step);

  protected quantityChanged(value: number): void {
    this.set(storedQuantity(value, this.typing?.unit));
  }

  protected beginTyping(): void {
    this.typing = this.shown;
  }

  /** Whoever has left the box needn't wait. */
  protected endTyping(): void {
    this.settle();
    this.typing = undefined;
  }

  private set(quantity: number, direction?: Direction): void {
    const line = this.line() as CartLine;
    // Of the same product by the case there is another.
    if (line !== this.burst?.line) this.settle();
    this.burst ??= { line, before: line.quantity, wasStored: this.isStored() };
    this.burst.direction = direction;
    line.quantity = quantity;
    this.cart.preview(line, direction ? undefined : true);
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.settle(), direction ? QUIET_MS : TYPING_MS);
    setTimeout(() => this.events.emit('cart.change'), TELL_AFTER);
  }

  /** The burst is over: the cart takes in the quantity, unless it mustn't hold so much. */
  private settle(): void {
    clearTimeout(this.timer);
    const { burst } = this;
    this.burst = undefined;
    // The cart may have been emptied meanwhile, or be another one.
    if (!burst || (burst.wasStored && !this.isStored(burst.line))) return;
    const { line, before } = burst;
    let { direction } = burst;
    const { quantity } = line;
    if (direction !== 'decrease' && !this.mayHold(quantity, line)) {
      line.quantity = before;
      // What was typed doesn't count any more.
      this.cart.preview(line, false);
      // It was priced without its specials, which the server knows.
      if (before && this.isStored(line)) this.cart.quantityChanged(line);
      return;
    }
    // Of a burst the outcome counts, not the last tap.
    if (direction) direction = quantity < before ? 'decrease' : 'increase';
    this.events.emit('cart.lines.quantityChanged.click', { lines: [line], direction, source: this.source() });
    if (this.isTakenOver(this.changed)) return sayAmount(line);
    if (line.removed && quantity) this.bringBack(line, quantity);
    else if (quantity) this.cart.quantityChanged(line);
    else this.cart.removeLine(line, !this.allowTemporaryDeletion());
  }

  /** With as much as was typed. */
  private bringBack(line: CartLine, quantity: number): void {
    line.quantity = 0;
    void this.cart.addLine({ ...line, quantity }, line.soldBy);
  }

  protected tellStep(): void {
    const { step, unit } = this.typing!;
    const amount = unit ? `${step} ${unit.names[this.config.language.culture][0]}` : step;
    const text = amount === 1 ? 'Please enter a whole number' : 'Please enter a multiple of {{amount}}';
    const content = interpolate(translate(text), { amount });
    void this.design.alert({ title: 'Quantity limitation', content });
  }

  /** A line that was removed comes back with one step, or the one in its place gets that. */
  private addLineFromRemovedProduct(): void {
    const line = this.line();
    if (!this.mayHold(1)) {
      line.quantity = 0;
      return;
    }
    void this.cart.addLine(line, line.product.soldBy);
  }

  private isTakenOver(output: { emit(step: Step): void }): boolean {
    const step = new Step();
    output.emit(step);
    return step.isPrevented;
  }

  /** Whether the limits of heavy packages allow it, of which the shopper is told. */
  private mayHold(quantity: number, line = this.line()): boolean {
    return !this.cart.checkHeavyLimitBeforeAddQuantity(keyByLine(line), line.product.productId, quantity);
  }
}
