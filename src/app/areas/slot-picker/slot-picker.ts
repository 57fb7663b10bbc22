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

/** So long after it last moved the row of days is at rest. */
const SETTLED_MS = 120;

/**
 * Lets the shopper choose a day from a row, and one of its time slots below it. What stands between the tags comes
 * before the slots. Swiping the row chooses the day that comes to stand in the middle.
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

  /** Screens may also add to the list that they gave. */
  readonly days = input.required<readonly SlotDay[]>();
  readonly day = model<SlotDay>();
  readonly slot = model<TimeSlot | null>();
  /** Whose slots they are. */
  readonly area = input<TimeOptionContext['branchArea']>();
  readonly isDelivery = input.required<boolean>();
  /** The shopper is to choose a slot: none is taken for them. */
  readonly isAsking = input(false);
  /** Stands before the days. */
  readonly express = input<ExpressOffer>();
  /** A slot was tapped that can't be had. */
  readonly disabledSlot = output<TimeSlot>();
  /** The last day has come into view: there may be more. */
  readonly lastDay = output();

  private readonly row = viewChild.required<ElementRef<HTMLElement>>('row');
  /** The shopper moves the row, which otherwise follows what was chosen. */
  private isSwiped = false;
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
          timer = setTimeout(() => this.zone.run(() => this.settle()), SETTLED_MS);
        },
        { passive: true },
      );
    });
    this.destroyRef.onDestroy(() => clearTimeout(timer));
  }

  ngDoCheck(): void {
    const [days, express, { seen }] = [this.days(), this.express(), this];
    const isSame = seen?.days === days && seen.count === days.length && seen.express === express;
    if (!days.length || (isSame && this.day())) return;
    this.seen = { days, count: days.length, express };
    // The screen around it has been checked already.
    queueMicrotask(() => this.destroyRef.destroyed || this.begin(!!express && express !== seen?.express));
  }

  /** Those of the chosen day. */
  get slots(): readonly TimeSlot[] {
    const day = this.day();
    return day ? this.slotsOf(day) : [];
  }

  choose(day: SlotDay): void {
    const express = this.express();
    if (express && this.day() === express.day && day !== express.day) express.leave();
    this.show(day);
    this.slot.set(this.firstFree(day) ?? null);
  }

  chooseSlot(slot: TimeSlot): void {
    if (slot.disabled) this.disabledSlot.emit(slot);
    else this.slot.set(slot);
  }

  protected async chooseExpress(): Promise<void> {
    const express = this.express()!;
    const isFitting = await express.choose();
    if (this.destroyRef.destroyed) return;
    if (isFitting) this.choose(express.day);
    // It was chosen before, with another cart.
    else if (this.day() === express.day) this.choose(this.firstDay);
  }

  /** The express slot isn't offered again among the day's. */
  protected slotsOf(day: SlotDay): readonly TimeSlot[] {
    const express = this.express();
    const { times = [] } = day;
    return express && day !== express.day ? times.filter(slot => slot !== express.slot) : times;
  }

  /** The most that any day has. */
  protected get most(): number {
    return Math.max(0, ...this.days().map(day => this.slotsOf(day).length));
  }

  protected readonly isSpecialShown = (special: SlotSpecial): boolean => isSpecialShown(this.config, special);

  /** The first that has a free slot. */
  private get firstDay(): SlotDay {
    const days = this.days();
    return days.find(each => this.firstFree(each)) ?? days.at(-1)!;
  }

  private firstFree(day: SlotDay): TimeSlot | undefined {
    return this.slotsOf(day).find(({ disabled }) => !disabled);
  }

  /**
   * What was chosen stays if the new days still have it free; else the first comes that has a free slot, or only its day
   * where the shopper is to choose.
   */
  private begin(isExpressNew: boolean): void {
    const [days, day, slot, express] = [this.days(), this.day(), this.slot(), this.express()];
    const isThere = !!day && (day === express?.day || days.includes(day));
    // The express slot may have been all that the day had.
    const isEmptied = isExpressNew && !this.slots.length;
    if (this.isAsking() && !slot) this.show(isThere && this.firstFree(day) ? day : this.firstDay);
    else if (!isThere || isEmptied) this.choose(this.firstDay);
    else if (!slot || slot.disabled || !this.slots.includes(slot)) this.choose(day);
    else this.showChosen();
    afterNextRender(() => this.zone.run(() => this.tellLast()), { injector: this.injector });
    if (isExpressNew && express?.isWanted) void this.chooseExpress();
  }

  private show(day: SlotDay): void {
    this.day.set(day);
    this.showChosen();
  }

  private showChosen(): void {
    this.isSwiped = false;
    const show = () => {
      const row = this.row().nativeElement;
      const [chosen, express] = [row.querySelector('.active'), row.querySelector('.express')];
      if (!chosen) return;
      // A day that is in sight beside the offer doesn't push that out.
      if (express && areSeenTogether(row, express, chosen)) row.scrollTo({ left: 0 });
      else row.scrollBy({ left: fromMiddle(row, chosen) });
    };
    afterNextRender(show, { injector: this.injector });
  }

  /** The row has been swiped, or has followed a choice. */
  private settle(): void {
    this.tellLast();
    if (!this.isSwiped) return;
    this.isSwiped = false;
    const row = this.row().nativeElement;
    const chosen = row.querySelector('.active');
    // Who uses the keyboard chooses by pressing.
    if (!chosen || isInPlace(row, chosen) || row.querySelector(':focus-visible')) return;
    const gaps = [...row.querySelectorAll('.day')].map(day => Math.abs(fromMiddle(row, day)));
    this.choose(this.days()[gaps.indexOf(Math.min(...gaps))]);
  }

  private tellLast(): void {
    const { scrollLeft, scrollWidth, clientWidth } = this.row().nativeElement;
    if (clientWidth && scrollWidth - clientWidth - Math.abs(scrollLeft) < 2) this.lastDay.emit();
  }
}

const middle = (of: Element): number => of.getBoundingClientRect().left + of.clientWidth / 2;

/** How far to the right of the row's middle it lies, in pixels. */
const fromMiddle = (row: Element, day: Element): number => middle(day) - middle(row);

/** Whether the row has room for both and what is between them. */
function areSeenTogether(row: Element, one: Element, other: Element): boolean {
  const [a, b] = [one.getBoundingClientRect(), other.getBoundingClientRect()];
  return Math.max(a.right, b.right) - Math.min(a.left, b.left) <= row.clientWidth;
}

/** Whether it stands as near to the row's middle as it can: the first and last ones don't reach it. */
function isInPlace(row: Element, day: Element): boolean {
  const gap = fromMiddle(row, day);
  const [start, end] = [Math.abs(row.scrollLeft), row.scrollWidth - row.clientWidth - Math.abs(row.scrollLeft)];
  const isRightToLeft = getComputedStyle(row).direction === 'rtl';
  return Math.min(Math.abs(gap), gap < 0 === isRightToLeft ? end : start) < day.clientWidth / 2;
}
