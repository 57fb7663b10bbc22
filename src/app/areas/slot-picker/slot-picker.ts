import {
  Component,
  DestroyRef,
  DoCheck,
  ElementRef,
  Injector,
  NgZone,
  afterNextRender,
  inject,
  input,
  model,
  output,
  viewChild,
} from '@angular/core';
import { Config } from '../../frame/config/config';
import { Events } from '../../frame/events';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { DeliveryDayPickerOption } from '../delivery-day-picker-option';
import { DeliveryMode } from '../delivery-mode';
import {
  DeliveryTimePickerOption,
  TimeOptionContext,
} from '../delivery-time-picker-option/delivery-time-picker-option';
import type { ExpressOffer } from '../express-delivery';
import { PickerNoDeliveryTimes } from '../picker-no-delivery-times';
import { isSpecialShown } from '../slots';
import type { SlotDay, SlotSpecial, TimeSlot } from '../types';

/** If the row of days hasn't moved for this time, it has stopped scrolling. */
const SETTLED_MS = 120;

/**
 * Lets the shopper choose a day from a row, and then one of its slots. Swiping the row chooses the day that stops in
 * the middle. The content of this element is shown between the days and the slots.
 */
@Component({
  selector: 'slot-picker',
  imports: [DeliveryDayPickerOption, DeliveryTimePickerOption, PickerNoDeliveryTimes, QvIcon, TranslatePipe],
  templateUrl: './slot-picker.html',
  styleUrl: './slot-picker.scss',
})
export class SlotPicker implements DoCheck {
  private readonly config = inject(Config);
  private readonly destroyRef = inject(DestroyRef);
  private readonly injector = inject(Injector);
  private readonly zone = inject(NgZone);
  protected readonly mode = inject(DeliveryMode);

  /** Screens may add days to this list later, instead of setting a new one. */
  readonly days = input.required<readonly SlotDay[]>();
  readonly day = model<SlotDay>();
  readonly slot = model<TimeSlot | null>();
  /** The area that the slots belong to. */
  readonly area = input<TimeOptionContext['branchArea']>();
  readonly isDelivery = input.required<boolean>();
  /** Whether to preselect only a day. Otherwise, its first free slot is preselected, too. */
  readonly isAsking = input(false);
  /** Express delivery, if it is available. It is listed before the days. */
  readonly express = input<ExpressOffer>();
  /** Emitted when the shopper taps a slot that isn't available. */
  readonly disabledSlot = output<TimeSlot>();
  /** Emitted when the last day is in view, so that the screen can load more days. */
  readonly lastDay = output();

  private readonly row = viewChild.required<ElementRef<HTMLElement>>('row');
  /** Whether the row scrolls because the shopper has swiped it, and not because the app scrolls to the chosen day. */
  private isSwiped = false;
  /**
   * The last day, if it is only selected because no day had a free slot. If days are added, the first free one replaces
   * it.
   */
  private stopgap?: SlotDay;
  private seen?: { days: readonly SlotDay[]; count: number; express?: ExpressOffer };

  constructor() {
    let timer: ReturnType<typeof setTimeout>;
    afterNextRender(() => {
      const row = this.row().nativeElement;
      for (const swipe of ['touchmove', 'wheel']) {
        row.addEventListener(swipe, () => (this.isSwiped = true), { passive: true });
      }
      row.addEventListener(
        'scroll',
        () => {
          clearTimeout(timer);
          timer = setTimeout(() => this.zone.run(() => this.chooseDayAfterSwipe()), SETTLED_MS);
        },
        { passive: true },
      );
    });
    this.destroyRef.onDestroy(() => clearTimeout(timer));
    // If the text direction changes, the browser scrolls back to the first day.
    inject(Events).on('config.language.set', () => this.scrollToChosen(), this.destroyRef);
  }

  ngDoCheck(): void {
    const [days, express, { seen }] = [this.days(), this.express(), this];
    const isSame = seen?.days === days && seen.count === days.length && seen.express === express;
    if (!days.length || (isSame && this.day())) return;
    this.seen = { days, count: days.length, express };
    // Run this later, because Angular has already checked the screen that contains the picker.
    queueMicrotask(() => this.destroyRef.destroyed || this.updateSelection(!!express && express !== seen?.express));
  }

  /** The slots of the chosen day. */
  get slots(): readonly TimeSlot[] {
    const day = this.day();
    return day ? this.slotsOf(day) : [];
  }

  chooseDayAndSlot(day: SlotDay): void {
    const express = this.express();
    if (express && this.day() === express.day && day !== express.day) express.leave();
    this.showDay(day);
    this.slot.set(this.findFreeSlot(day) ?? null);
  }

  chooseSlot(slot: TimeSlot): void {
    if (slot.disabled) this.disabledSlot.emit(slot);
    else this.slot.set(slot);
  }

  protected async chooseExpress(): Promise<void> {
    const express = this.express()!;
    const isFitting = await express.choose();
    if (this.destroyRef.destroyed) return;
    if (isFitting) this.chooseDayAndSlot(express.day);
    // Express delivery was selected before, but doesn't accept the cart. Select a day instead.
    else if (this.day() === express.day) this.chooseDayAndSlot(this.firstFreeDay);
  }

  /** Returns the slots to list for a day. If the express slot has its own button, it isn't listed among the others. */
  protected slotsOf(day: SlotDay): readonly TimeSlot[] {
    const express = this.express();
    const { times = [] } = day;
    return express && day !== express.day ? times.filter(slot => slot !== express.slot) : times;
  }

  /** The number of slots in the day with the most slots. */
  protected get maxSlots(): number {
    return Math.max(0, ...this.days().map(day => this.slotsOf(day).length));
  }

  protected readonly isSpecialShown = (special: SlotSpecial): boolean => isSpecialShown(this.config, special);

  /** The first day that has a free slot, or else the last day. */
  private get firstFreeDay(): SlotDay {
    const days = this.days();
    return days.find(each => this.findFreeSlot(each)) ?? days.at(-1)!;
  }

  private findFreeSlot(day: SlotDay): TimeSlot | undefined {
    return this.slotsOf(day).find(({ disabled }) => !disabled);
  }

  /**
   * Called when the days or the express slot have changed, or when no day is chosen. Keeps the chosen slot if the same
   * object is still listed and free, and otherwise selects another one. If no slot was chosen before, and `isAsking` is
   * true, selects only a day.
   */
  private updateSelection(isExpressNew: boolean): void {
    const [days, day, slot, express] = [this.days(), this.day(), this.slot(), this.express()];
    const isThere = !!day && day !== this.stopgap && (day === express?.day || days.includes(day));
    // A new express slot gets its own button, and disappears from the list of the chosen day. If that list is empty
    // now, the code below chooses another day.
    const isEmptied = isExpressNew && !this.slots.length;
    if (this.isAsking() && !slot) this.showDay(isThere && this.findFreeSlot(day) ? day : this.firstFreeDay);
    else if (!isThere || isEmptied) this.chooseFirstFreeDay();
    else if (!slot || slot.disabled || !this.slots.includes(slot)) this.chooseDayAndSlot(day);
    else this.scrollToChosen();
    afterNextRender(() => this.zone.run(() => this.emitIfLastVisible()), { injector: this.injector });
    if (isExpressNew && express?.isWanted) void this.chooseExpress();
  }

  private chooseFirstFreeDay(): void {
    const day = this.firstFreeDay;
    this.chooseDayAndSlot(day);
    this.stopgap = this.slot() ? undefined : day;
  }

  private showDay(day: SlotDay): void {
    this.day.set(day);
    this.scrollToChosen();
  }

  private scrollToChosen(): void {
    this.isSwiped = false;
    const show = () => {
      const row = this.row().nativeElement;
      const [chosen, express] = [row.querySelector('.active'), row.querySelector('.express')];
      if (!chosen) return;
      // If there is room for both, keep the express button visible beside the chosen day.
      if (express && fitTogether(row, express, chosen)) row.scrollTo({ left: 0 });
      else row.scrollBy({ left: distanceFromMiddle(row, chosen) });
    };
    afterNextRender(show, { injector: this.injector });
  }

  /** Called when the row has stopped scrolling. If the shopper has swiped it, chooses the day in the middle. */
  private chooseDayAfterSwipe(): void {
    this.emitIfLastVisible();
    if (!this.isSwiped) return;
    this.isSwiped = false;
    const row = this.row().nativeElement;
    const chosen = row.querySelector('.active');
    // With a keyboard, a day is chosen by pressing its button, not by scrolling.
    if (!chosen || isCentred(row, chosen) || row.querySelector(':focus-visible')) return;
    const gaps = [...row.querySelectorAll('.day')].map(day => Math.abs(distanceFromMiddle(row, day)));
    this.chooseDayAndSlot(this.days()[gaps.indexOf(Math.min(...gaps))]);
  }

  private emitIfLastVisible(): void {
    const { scrollLeft, scrollWidth, clientWidth } = this.row().nativeElement;
    if (clientWidth && scrollWidth - clientWidth - Math.abs(scrollLeft) < 2) this.lastDay.emit();
  }
}

const middleOf = (of: Element): number => of.getBoundingClientRect().left + of.clientWidth / 2;

/** Returns how far the day is to the right of the middle of the row, in pixels. */
const distanceFromMiddle = (row: Element, day: Element): number => middleOf(day) - middleOf(row);

/** Whether both elements can be visible in the row at the same time. */
function fitTogether(row: Element, one: Element, other: Element): boolean {
  const [a, b] = [one.getBoundingClientRect(), other.getBoundingClientRect()];
  return Math.max(a.right, b.right) - Math.min(a.left, b.left) <= row.clientWidth;
}

/** Whether the day is as close to the middle of the row as possible. The first and last days can't reach the middle. */
function isCentred(row: Element, day: Element): boolean {
  const gap = distanceFromMiddle(row, day);
  const [start, end] = [Math.abs(row.scrollLeft), row.scrollWidth - row.clientWidth - Math.abs(row.scrollLeft)];
  const isRightToLeft = getComputedStyle(row).direction === 'rtl';
  return Math.min(Math.abs(gap), gap < 0 === isRightToLeft ? end : start) < day.clientWidth / 2;
}
