import {
  AfterViewInit,
  Component,
  ElementRef,
  Injector,
  Input,
  NgZone,
  OnChanges,
  SimpleChanges,
  afterNextRender,
  booleanAttribute,
  inject,
  input,
  output,
  viewChild,
} from '@angular/core';
import { TranslatePipe } from '../filters/translate';
import { isMotionUnwanted } from '../motion';
import { numberIn } from '../typed';

/**
 * A number that rolls when it changes: a counter (`qvTagName="span"`), or a box in which a quantity can be typed.
 *
 * While the shopper is in the box, it is theirs: its text stays as typed. A number counts as soon as it can be meant, and
 * 0, which may become 0.5, only when they leave with it. Left empty, the box has the number again that they found there.
 */
@Component({
  selector: 'qv-vertical-value-slider',
  imports: [TranslatePipe],
  template: `
    <div #reel>
      @if (qvTagName() === 'input') {
        <input
          #box
          dir="ltr"
          inputmode="decimal"
          enterkeyhint="done"
          autocomplete="off"
          [attr.aria-label]="('quantity' | translate) + ' ' + of()"
          [disabled]="qvDisabled()"
          (beforeinput)="refuse($event)"
          (input)="typed($event)"
          (keydown.enter)="box.blur()"
          (focus)="enter($event)"
          (blur)="leave($event)"
        />
      } @else {
        <span #box></span>
      }
      <i #old aria-hidden="true"></i>
    </div>
  `,
  styles: `
    :host {
      display: inline-block;
      /* Unlike with "hidden", nothing can scroll the old number back into view. */
      overflow: clip;
      font-variant-numeric: tabular-nums;
      text-align: center;
    }

    /* Both numbers roll as one piece, which the browser moves without the page. */
    div {
      position: relative;
      height: 100%;
      min-height: 0;
    }

    input,
    span,
    i::after {
      display: block;
      width: 100%;
      height: 100%;
      min-height: 0;
      padding: 0;
      border: 0;
      outline: none;
      background: none;
      text-align: inherit;
    }

    span,
    i::after {
      display: grid;
      place-content: center;
    }

    /* The number that rolls out; drawn, not written, so that nobody reads two. */
    i {
      position: absolute;
      inset: -100% 0 auto;
      height: 100%;
      overflow-y: clip;
      white-space: nowrap;
      font-style: normal;

      &::after {
        content: attr(data-value);
      }
    }

    /* In the stepper that is in use, the number that will roll has its layer already: a tap shows sooner. */
    :host-context(qv-line-quantity:focus-within) div {
      will-change: translate;
    }
  `,
})
export class QvVerticalValueSlider implements OnChanges, AfterViewInit {
  @Input({ required: true }) qvModel?: number | null;
  readonly qvModelChange = output<number>();
  readonly qvTagName = input<'input' | 'span'>('input');
  readonly qvDisabled = input(false, { transform: booleanAttribute });
  /** What there is so much of, for those who only hear the box. */
  readonly of = input('');
  /** What each typed character must match. */
  readonly qvIncludeRegex = input<string | RegExp>(/[\p{N}.,٫]/u);
  /** What a text means: nothing yet for undefined, and NaN for a number that can't be had. */
  readonly read = input<(text: string) => number | undefined>(text => numberIn(text) ?? undefined);
  /** A typed number is in the model. */
  readonly qvChange = output<Event>();
  readonly qvFocus = output<FocusEvent>();
  readonly qvBlur = output<FocusEvent>();
  /** The shopper has left a number that can't be had. */
  readonly refused = output();

  private readonly box = viewChild.required<ElementRef<HTMLElement>>('box');
  private readonly reel = viewChild.required<ElementRef<HTMLElement>>('reel');
  private readonly old = viewChild.required<ElementRef<HTMLElement>>('old');
  private readonly injector = inject(Injector);
  private readonly zone = inject(NgZone);
  /** What the shopper found in the box that they are in, and what has counted last. */
  private visit?: { found: number; counted: number };
  /** Kept here, since to ask the page for it would have it laid out in the middle of a change. */
  private rolling?: Animation;

  ngOnChanges({ qvModel }: SimpleChanges<QvVerticalValueSlider>): void {
    if (!qvModel || qvModel.firstChange || this.visit) return;
    this.zone.runOutsideAngular(() => this.roll(this.qvModel ?? 0, qvModel.previousValue ?? 0));
  }

  ngAfterViewInit(): void {
    this.write(this.qvModel);
  }

  /** A slipped key does nothing. What is pasted counts as a whole. */
  protected refuse(event: InputEvent): void {
    const allowed = this.qvIncludeRegex();
    if (event.inputType === 'insertText' && !event.data?.match(allowed)) event.preventDefault();
  }

  protected enter(event: FocusEvent): void {
    // Whoever comes back to the window goes on where they were.
    if (this.visit) return;
    const found = this.qvModel ?? 0;
    this.visit = { found, counted: found };
    // So that typing starts anew.
    (event.target as HTMLInputElement).select();
    this.qvFocus.emit(event);
  }

  protected typed(event: Event): void {
    const value = this.meant;
    if (value) this.count(value, event);
  }

  protected leave(event: FocusEvent): void {
    const { visit } = this;
    // Only the window was left.
    if (!visit || event.target === document.activeElement) return;
    const value = this.meant ?? visit.found;
    const isRefused = Number.isNaN(value);
    this.count(isRefused ? visit.found : value, event);
    if (isRefused) this.refused.emit();
    this.visit = undefined;
    this.qvBlur.emit(event);
    // What was typed may not be what the number has become, or how it is written.
    afterNextRender(() => this.visit || this.write(this.qvModel), { injector: this.injector });
  }

  private get meant(): number | undefined {
    const { value: text } = this.box().nativeElement as HTMLInputElement;
    const { found } = this.visit!;
    return text === String(found) ? found : this.read()(text);
  }

  private count(value: number, event: Event): void {
    const { visit } = this;
    if (value === visit!.counted) return;
    visit!.counted = value;
    this.qvModelChange.emit(value);
    this.qvChange.emit(event);
  }

  private write(value: number | null | undefined): void {
    const box = this.box().nativeElement;
    const text = String(value ?? '');
    if (box instanceof HTMLInputElement) box.value = text;
    else box.textContent = text;
  }

  /** The old number rolls out while the new one rolls in. A change meanwhile shows at once: nobody reads an old number. */
  private roll(value: number, before: number): void {
    this.write(value);
    if (this.rolling?.playState === 'running') return this.rolling.finish();
    if (isMotionUnwanted()) return;
    const side = value > before ? 100 : -100;
    const old = this.old().nativeElement;
    old.dataset['value'] = String(before);
    old.style.top = `${-side}%`;
    this.rolling = this.reel().nativeElement.animate({ translate: [`0 ${side}%`, '0 0'] }, 200);
  }
}
