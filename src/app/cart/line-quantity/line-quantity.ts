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
import { lineName, announceQuantity } from '../say-amount';
import type { CartLine } from '../types';
import { Amount, SteppedLine, shownAmount, storedQuantity, parseAmount } from './amount';

declare module '../../frame/events' {
  interface AppEvents {
    /** Emitted shortly after a stepper has changed the quantity of a line. */
    'cart.change': void;
  }
}

/** Passed with the stepper's events, so that the parent component can handle the change instead of the cart. */
export class Step {
  isPrevented = false;

  /** Call this to keep the stepper from changing the cart. */
  preventCart(): void {
    this.isPrevented = true;
  }
}

type Direction = 'increase' | 'decrease';

/** Taps that follow each other within this time count as one change of the cart. */
const QUIET_MS = 200;
/**
 * A typed quantity is saved after this time. It is longer than for taps, so that half a number isn't saved while the
 * shopper looks for the next key.
 */
const TYPING_MS = 1500;
const TELL_AFTER = 300;

/**
 * The stepper of a line: plus, quantity and minus. The quantity and the totals change at once. The cart saves the
 * change after a short pause.
 */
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
  /** Whether a tap adds or removes a whole pack. */
  readonly isPack = input(false, { transform: booleanAttribute });
  readonly mode = input<'portrait' | 'landscape'>('portrait');
  /** Whether a line at 0 stays visible, marked as removed, so that the shopper can restore it. */
  readonly allowTemporaryDeletion = input(false, { transform: booleanAttribute });
  /** Whether "-" also works at 0, where it removes the line. */
  readonly leavesAtZero = input(false, { transform: booleanAttribute });
  readonly isInCart = input(false, { transform: booleanAttribute });
  /** The name of this place in the app, for analytics. */
  readonly source = input<string>();
  /** Emitted when the shopper taps "+", before the quantity changes. */
  readonly plus = output<Step>();
  /** Emitted when the shopper taps "-", before the quantity changes. */
  readonly minus = output<Step>();
  /** Emitted when the shopper has changed the quantity or its unit, before the cart saves the change. */
  readonly changed = output<Step>();

  /**
   * What the field showed when the shopper began to type. Its `step` is never a whole pack: even if a tap adds a pack
   * (`isPack`), the shopper can type any number of pieces.
   */
  private typing?: Amount;
  /** The change that the cart hasn't saved yet: the line, its quantity before, and the direction of the last tap. */
  private burst?: { line: CartLine; before: number; wasStored: boolean; direction?: Direction };
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    // For a cart line, `QvUnitWeight` updates the cart. For other lines, the parent component has to be notified.
    const notifyParent = ({ cartLine }: AppEvents['setSoldBy']) => {
      if (cartLine === this.line() && !this.isLineInCart()) this.changed.emit(new Step());
    };
    this.events.on('setSoldBy', notifyParent, inject(DestroyRef));
  }

  /** Saves the last change now, because the stepper may close before `timer` has saved it. */
  ngOnDestroy(): void {
    this.saveChange();
  }

  private isLineInCart(line = this.line()): boolean {
    return this.cart.lines[keyByLine(line)] === line;
  }

  /** The quantity in the input field. */
  protected get shown(): Amount {
    const line = this.line() as CartLine;
    if (!this.isInCart()) return this.amountOf(line.quantity);
    // In the cart, a refused quantity stays in the field, so that the shopper can correct it. `QvCartLine` shows below
    // how much is in the cart.
    const amount = this.amountOf(line.refused?.quantity || line.quantity);
    if (isProductOutOfStock(line)) amount.value = 0;
    return amount;
  }

  /** The quantity before a tap, and the step by which the tap changes it. */
  protected get currentAmount(): Amount {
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

  /** Whether "+" and the input are disabled, because the product is out of stock. */
  protected get isBlocked(): boolean {
    const line = this.line();
    if (this.isInCart() && isProductOutOfStock(line)) return true;
    return !!isEnableSuggestion(line) && isShowOutOfStock(line);
  }

  /** Whether to disable "-", because the quantity is 0 and the line can't be removed. */
  protected get isMinusDisabled(): boolean {
    const line = this.line();
    if (this.leavesAtZero()) return false;
    return !line.quantity && !line.removed && !this.isBlocked && !this.burst && !this.isLineInCart();
  }

  plusQuantity(): void {
    const line = this.line();
    if (line.removed || this.isBlocked) return this.addLineFromRemovedProduct();
    if (this.emitAndCheckPrevented(this.plus)) return announceQuantity(this.line());
    // The cart has deleted this line since it was rendered, and may have a new line for the same product.
    if (!this.isLineInCart()) {
      line.quantity = 0;
      return this.addLineFromRemovedProduct();
    }
    const { value, step, unit } = this.currentAmount;
    const quantity = storedQuantity(value + step, unit);
    if (this.allowOrAlert(quantity)) this.setAndSaveLater(quantity, 'increase');
  }

  minusQuantity(): void {
    const line = this.line() as CartLine;
    const { isBlocked } = this;
    if (line.removed && !isBlocked) return this.cart.removeLine(line);
    if (isBlocked && this.cart.lines[keyByLine(line)]) this.cart.removeLine(line, true);
    if (this.emitAndCheckPrevented(this.minus)) return announceQuantity(line);
    if (isBlocked) return;
    if (!this.isLineInCart()) return this.cart.minusQuantity(line);
    const { value, step, unit } = this.currentAmount;
    this.setAndSaveLater(storedQuantity(Math.max(value - step, 0), unit), 'decrease');
  }

  protected readonly parseTyped = (text: string) => parseAmount(text, this.typing!.step);

  protected quantityChanged(value: number): void {
    this.setAndSaveLater(storedQuantity(value, this.typing?.unit));
  }

  protected beginTyping(): void {
    this.typing = this.shown;
  }

  /** Saves the typed quantity at once when the shopper leaves the field. */
  protected endTyping(): void {
    this.saveChange();
    this.typing = undefined;
  }

  private setAndSaveLater(quantity: number, direction?: Direction): void {
    const line = this.line() as CartLine;
    // If the shopper has just switched between pieces and cases, saves the change of the previous line first.
    if (line !== this.burst?.line) this.saveChange();
    this.burst ??= { line, before: line.quantity, wasStored: this.isLineInCart() };
    this.burst.direction = direction;
    line.quantity = quantity;
    this.cart.previewQuantity(line, direction ? undefined : true);
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.saveChange(), direction ? QUIET_MS : TYPING_MS);
    setTimeout(() => this.events.emit('cart.change'), TELL_AFTER);
  }

  /** Saves the last change in the cart. If it exceeds a limit for heavy packages, undoes it instead. */
  private saveChange(): void {
    clearTimeout(this.timer);
    const { burst } = this;
    this.burst = undefined;
    // Ignores the change if the line is no longer in the cart, for example because the cart was emptied or replaced.
    if (!burst || (burst.wasStored && !this.isLineInCart(burst.line))) return;
    const { line, before } = burst;
    let { direction } = burst;
    const { quantity } = line;
    if (direction !== 'decrease' && !this.allowOrAlert(quantity, line)) {
      line.quantity = before;
      // A typed quantity replaces that of another device. `false` prevents this, because the old quantity wasn't typed.
      this.cart.previewQuantity(line, false);
      // The preview has removed the line's promotions. The back end grants them again when the line is saved.
      if (before && this.isLineInCart(line)) this.cart.quantityChanged(line);
      return;
    }
    // Compares with the quantity before the first tap, because the taps may have gone both ways.
    if (direction) direction = quantity < before ? 'decrease' : 'increase';
    this.events.emit('cart.lines.quantityChanged.click', { lines: [line], direction, source: this.source() });
    if (this.emitAndCheckPrevented(this.changed)) return announceQuantity(line);
    if (line.removed && quantity) this.restoreWithQuantity(line, quantity);
    else if (quantity) this.cart.quantityChanged(line);
    else this.cart.removeLine(line, !this.allowTemporaryDeletion());
  }

  /** Restores a removed line with the quantity that was typed. */
  private restoreWithQuantity(line: CartLine, quantity: number): void {
    line.quantity = 0;
    void this.cart.addLine({ ...line, quantity }, line.soldBy);
  }

  protected alertInvalidStep(): void {
    const { step, unit } = this.typing!;
    const amount = unit ? `${step} ${unit.names[this.config.language.culture][0]}` : step;
    const text = amount === 1 ? 'Please enter a whole number' : 'Please enter a multiple of {{amount}}';
    const content = interpolate(translate(text), { amount });
    void this.design.alert({ title: 'Quantity limitation', content });
  }

  /**
   * Restores a removed line with its smallest quantity, such as one piece. If the cart has a new line for the product,
   * adds this quantity there instead.
   */
  private addLineFromRemovedProduct(): void {
    const line = this.line();
    if (!this.allowOrAlert(1)) {
      line.quantity = 0;
      return;
    }
    void this.cart.addLine(line, line.product.soldBy);
  }

  private emitAndCheckPrevented(output: { emit(step: Step): void }): boolean {
    const step = new Step();
    output.emit(step);
    return step.isPrevented;
  }

  /** Returns whether the limits for heavy packages allow this quantity. If not, opens a dialog that says so. */
  private allowOrAlert(quantity: number, line = this.line()): boolean {
    return !this.cart.checkHeavyLimitBeforeAddQuantity(keyByLine(line), line.product.productId, quantity);
  }
}
