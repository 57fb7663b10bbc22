import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  DestroyRef,
  DoCheck,
  ElementRef,
  Input,
  NgZone,
  OnChanges,
  SimpleChanges,
  TemplateRef,
  afterNextRender,
  booleanAttribute,
  inject,
  input,
  output,
  viewChild,
} from '@angular/core';
import { settings } from '../../filters/settings';
import { TranslatePipe, translate } from '../../filters/translate';
import { QvIcon } from '../../icons/icon';
import { Measures, Touch, glide, nearest, restOf, within } from './strip';

/** One of an option's own options, such as a time of a day. */
export interface DropdownOption {
  disabled?: boolean;
}

/** An option that stands before the others by itself, such as an express delivery before the days. */
export interface LeadOption<T, D extends DropdownOption = DropdownOption> {
  option: T;
  /** The one of its own options that the others don't offer again. */
  own?: D;
  text: string;
  icon: string;
  /** The address of a picture that stands in the icon's place. */
  picture?: string;
  /** Chosen as soon as it shows. */
  isWanted?: boolean;
  /** The others have nothing to choose, and don't show. */
  isOnly?: boolean;
  /** Answers whether it may be selected. */
  choose: () => Promise<boolean>;
}

/** What an option's template sees. */
export interface PickerContext<T, D extends DropdownOption = DropdownOption> {
  $implicit: T;
  itemPosition: number;
  pickerCtrl: QvVerticalSliderPicker<T, D>;
}

/**
 * A strip of equally wide options that the finger drags and flicks. With `[(qvModel)]` it is a picker, in which a tap
 * selects, without it a carousel:
 *
 *     <qv-vertical-slider-picker [options]="banners" [optionTemplate]="banner" [visibleOptions]="1" dots />
 *     <ng-template #banner let-option let-itemPosition="itemPosition" let-pickerCtrl="pickerCtrl">...</ng-template>
 */
@Component({
  selector: 'qv-vertical-slider-picker',
  imports: [NgTemplateOutlet, QvIcon, TranslatePipe],
  templateUrl: './vertical-slider-picker.html',
  styleUrl: './vertical-slider-picker.scss',
})
export class QvVerticalSliderPicker<T, D extends DropdownOption = DropdownOption> implements OnChanges, DoCheck {
  readonly options = input.required<readonly T[] | null | undefined>();
  readonly optionTemplate = input.required<TemplateRef<PickerContext<T, D>>>();
  @Input() qvModel?: T | null;
  readonly qvModelChange = output<T>();
  /** The chosen one of the selected option's own options (a day's times). */
  @Input() qvDropdownModel?: D | null;
  readonly qvDropdownModelChange = output<D | null>();
  /** The field in which an option holds its own options. */
  readonly dropdownOptionsName = input<keyof T>();
  readonly dropdownTemplate = input<TemplateRef<{ $implicit: D; pickerCtrl: QvVerticalSliderPicker<T, D> }>>();
  readonly dropdownTitleTemplate = input<TemplateRef<{ pickerCtrl: QvVerticalSliderPicker<T, D> }>>();
  readonly emptyDropdownTemplate = input<TemplateRef<unknown>>();
  readonly visibleOptions = input(5);
  /** In percent of the strip; an equal share for each visible option unless given. */
  readonly optionWidth = input<number>();
  /** The options are delivery days: the current one stands in the middle. */
  readonly days = input(false, { transform: booleanAttribute });
  /** The current option always stands at the start, also near the end of the list. */
  readonly scrollToActiveOption = input(false, { transform: booleanAttribute });
  /** Milliseconds between automatic steps. */
  readonly autoPlayInterval = input<number>();
  readonly dots = input(false, { transform: booleanAttribute });
  /** The options are decoration for assistive technology. */
  readonly isPresentation = input(false, { transform: booleanAttribute });
  /** Screen readers step through the options with hidden buttons. */
  readonly srSupport = input(false, { transform: booleanAttribute });
  /** The last option became current: the screen may add more. */
  readonly qvOnLastOption = output<{ scroll: true }>();
  /** A disabled one of an option's own options was tapped. */
  readonly disabledOption = output<D>();
  /** Its index is -1. */
  readonly leadOption = input<LeadOption<T, D>>();

  currentIndex?: number;
  currentDropdownIndex: number | null = null;
  /** The selected option's own options. */
  dropdownOptions: readonly D[] = [];
  /** The most that any option has, so that the page doesn't jump; the title counts as one. */
  dropdownShownItems = 0;
  /** The option to which a screen reader moved. */
  activeIndex = 0;
  /** A tap selects. */
  protected picks = false;

  private readonly strip = viewChild.required<ElementRef<HTMLElement>>('strip');
  private readonly track = viewChild.required<ElementRef<HTMLElement>>('track');
  private readonly zone = inject(NgZone);
  /** Of the drag: -1 from right to left. */
  private side = 1;
  private width = 0;
  private offset = 0;
  private seen?: readonly T[];
  private seenCount = 0;
  private seenLead?: LeadOption<T, D>;
  private isLeadNew = false;
  private touches: Touch[] = [];
  private startOffset = 0;
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    const destroyed = inject(DestroyRef);
    afterNextRender(() => {
      const strip = this.strip().nativeElement;
      const observer = new ResizeObserver(() => this.measure());
      observer.observe(strip);
      strip.addEventListener('pointerdown', event => this.grab(event));
      strip.addEventListener('dragstart', event => event.preventDefault());
      destroyed.onDestroy(() => observer.disconnect());
    });
    destroyed.onDestroy(() => clearTimeout(this.timer));
  }

  ngOnChanges({ qvModel, autoPlayInterval }: SimpleChanges<QvVerticalSliderPicker<T, D>>): void {
    if (qvModel) this.picks = true;
    if (
      qvModel &&
      this.qvModel &&
      this.currentIndex !== undefined &&
      this.qvModel !== this.optionAt(this.currentIndex)
    ) {
      queueMicrotask(() => this.refresh());
    }
    if (autoPlayInterval) this.play();
  }

  /** Screens also add to the list that they gave. */
  ngDoCheck(): void {
    const { list } = this;
    const lead = this.leadOption();
    if (this.seen === list && this.seenCount === list.length && this.seenLead === lead) return;
    this.seen = list;
    this.seenCount = list.length;
    this.isLeadNew = !!lead;
    this.seenLead = lead;
    queueMicrotask(() => this.refresh());
  }

  async selectOption(index: number): Promise<void> {
    if (!this.picks || !this.optionAt(index)) return;
    if (index < 0 && !(await this.leadOption()!.choose())) return;
    this.select(index);
    this.settle();
  }

  onClickDropdownOption(index: number): void {
    const option = this.dropdownOptions[index];
    if (option?.disabled) this.disabledOption.emit(option);
    else if (option) this.selectDropdown(index);
  }

  /** How pictures in the options are to load. */
  get loading(): 'eager' | 'lazy' {
    return settings.retailer?.disableLazyLoading ? 'eager' : 'lazy';
  }

  protected get list(): readonly T[] {
    return this.options() ?? [];
  }

  protected ownOptions(option: T): readonly D[] {
    const name = this.dropdownOptionsName();
    const all = (name && (option[name] as readonly D[] | undefined)) || [];
    const lead = this.leadOption();
    return lead && option !== lead.option ? all.filter(each => each !== lead.own) : all;
  }

  private optionAt(index: number): T | undefined {
    return index < 0 ? this.leadOption()?.option : this.list[index];
  }

  protected inTabOrder(index: number): boolean {
    return this.picks && !this.isPresentation() && (!this.srSupport() || !index || index === this.activeIndex);
  }

  protected dotName = (index: number) => `${translate('Image')} ${index + 1} ${translate('of')} ${this.list.length}`;

  protected changeFocus(index: number, step: number): void {
    this.activeIndex = index + step;
    const options = this.track().nativeElement.querySelectorAll<HTMLElement>(':scope > .slider-option');
    options[this.activeIndex].focus();
  }

  /** Brings what the keyboard reached into view. */
  protected reveal(event: Event, index: number): void {
    if ((event.target as Element).matches(':focus-visible')) this.place(index);
  }

  private get measures(): Measures {
    const { width } = this;
    return {
      width,
      optionWidth: (width * (this.optionWidth() ?? 100 / this.visibleOptions())) / 100,
      count: this.list.length,
      visible: this.visibleOptions(),
      // The style gives days 19 % of the strip and 38 % before them: the current one is in the middle.
      lead: this.leadOption() ? 0.38 * width : this.days() ? -0.025 * width : 0,
      toLast: this.picks,
      exact: this.scrollToActiveOption(),
    };
  }

  private measure(): void {
    this.width = this.strip().nativeElement.clientWidth;
    if (this.currentIndex === undefined) this.zone.run(() => this.refresh());
    else this.place();
  }

  /** Finds the selection again in a new list, or a first one. */
  private refresh(): void {
    const { list } = this;
    if (!list.length || !this.width) return;
    this.dropdownShownItems =
      Math.max(...list.map(option => this.ownOptions(option).length)) + (this.dropdownTitleTemplate() ? 1 : 0);
    const index = this.qvModel ? list.indexOf(this.qvModel) : -1;
    if (index >= 0) {
      const chosen = this.qvDropdownModel;
      this.select(index);
      if (chosen && this.dropdownOptions.includes(chosen)) this.selectDropdown(this.dropdownOptions.indexOf(chosen));
    } else {
      // Days: the first from here on that has something to choose.
      const from = this.dropdownTemplate() ? nearest(this.offset, this.measures) : 0;
      this.select(from < list.length - 1 ? from : 0);
      while (this.dropdownTemplate() && this.currentDropdownIndex === null && this.currentIndex! < list.length - 1) {
        this.select(this.currentIndex! + 1);
      }
    }
    this.settle();
    if (!this.isLeadNew) return;
    this.isLeadNew = false;
    this.offerLead();
  }

  private offerLead(): void {
    if (this.leadOption()?.isWanted) return void this.selectOption(-1);
    // The selected option may have had nothing else.
    if (this.ownOptions(this.list[this.currentIndex!]).length) return;
    this.qvModel = undefined;
    this.refresh();
  }

  private select(index: number): void {
    const option = this.optionAt(index)!;
    this.currentIndex = index;
    if (this.qvModel !== option) this.qvModelChange.emit((this.qvModel = option));
    if (!this.dropdownOptionsName()) return;
    this.dropdownOptions = this.ownOptions(option);
    this.selectDropdown(this.dropdownOptions.findIndex(each => !each.disabled));
  }

  private selectDropdown(index: number): void {
    this.currentDropdownIndex = index < 0 ? null : index;
    this.qvDropdownModel = this.dropdownOptions[index] ?? null;
    this.qvDropdownModelChange.emit(this.qvDropdownModel);
  }

  private place(index = this.currentIndex!): void {
    this.move(restOf(index, this.measures));
  }

  private move(offset: number): void {
    this.offset = offset;
    this.track().nativeElement.style.setProperty('--offset', `${offset}px`);
  }

  private grab(event: PointerEvent): void {
    if (!event.isPrimary || event.button || this.currentIndex === undefined || this.leadOption()?.isOnly) return;
    clearTimeout(this.timer);
    this.side = getComputedStyle(this.strip().nativeElement).direction === 'rtl' ? -1 : 1;
    this.touches = [touch(event)];
    this.startOffset = this.offset;
    const done = new AbortController();
    const { signal } = done;
    const release = (end: Event) => {
      done.abort();
      this.release(end);
    };
    document.addEventListener('pointermove', move => this.drag(move), { signal });
    document.addEventListener('pointerup', release, { signal });
    document.addEventListener('pointercancel', release, { signal });
  }

  private drag(event: PointerEvent): void {
    const [last, now] = [this.touches.at(-1)!, touch(event)];
    const step = (now.x - last.x) * this.side;
    const total = (now.x - this.touches[0].x) * this.side;
    this.touches.push(now);
    if (Math.abs(now.y - last.y) > Math.abs(step)) return;
    this.track().nativeElement.classList.add('no-animation');
    // Past an end the strip follows at half the speed.
    this.move((within(this.offset + step, this.measures) + this.startOffset + total) / 2);
    this.pick();
  }

  private release(event: Event): void {
    this.track().nativeElement.classList.remove('no-animation');
    const way = glide(this.touches, event.timeStamp, this.side);
    if (way) {
      this.offset = within(this.offset + way, this.measures);
      this.pick();
    }
    const { x } = this.touches[0];
    if (Math.abs(this.touches.at(-1)!.x - x) > 5) this.swallowClick();
    this.zone.run(() => {
      this.settle();
      this.play();
    });
  }

  /** The end of a drag isn't a tap on what lies there. */
  private swallowClick(): void {
    const swallow = (event: Event) => {
      event.preventDefault();
      event.stopPropagation();
    };
    const strip = this.strip().nativeElement;
    strip.addEventListener('click', swallow, { capture: true, once: true });
    setTimeout(() => strip.removeEventListener('click', swallow, { capture: true }));
  }

  private pick(): void {
    const index = nearest(this.offset, this.measures);
    if (index !== this.currentIndex && index < this.list.length) this.zone.run(() => this.select(index));
  }

  private settle(): void {
    if (this.currentIndex === this.list.length - 1) this.qvOnLastOption.emit({ scroll: true });
    this.place();
  }

  private play(): void {
    clearTimeout(this.timer);
    const interval = this.autoPlayInterval();
    if (!interval) return;
    this.timer = setTimeout(() => {
      if (this.currentIndex !== undefined) {
        this.currentIndex = (this.currentIndex + 1) % this.list.length;
        this.place();
      }
      this.play();
    }, interval);
  }
}

const touch = ({ clientX: x, clientY: y, timeStamp: time }: PointerEvent): Touch => ({ x, y, time });
