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

/** A number that rolls when it changes: a counter (`qvTagName="span"`), or a box in which a quantity can be typed. */
@Component({
  selector: 'qv-vertical-value-slider',
  imports: [TranslatePipe],
  template: `
    <div #reel>
      @if (qvTagName() === 'input') {
        <input
          #box
          type="number"
          step="any"
          inputmode="decimal"
          [attr.aria-label]="'quantity' | translate"
          [disabled]="qvDisabled()"
          (beforeinput)="refuse($event)"
          (input)="typed($event)"
          (focus)="qvFocus.emit($event)"
          (blur)="qvBlur.emit($event)"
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
      appearance: textfield;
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

    input::-webkit-inner-spin-button {
      display: none;
    }
  `,
})
export class QvVerticalValueSlider implements OnChanges, AfterViewInit {
  @Input({ required: true }) qvModel?: number | null;
  readonly qvModelChange = output<number>();
  readonly qvTagName = input<'input' | 'span'>('input');
  readonly qvDisabled = input(false, { transform: booleanAttribute });
  /** What each typed character must match. */
  readonly qvIncludeRegex = input<string | RegExp>();
  /** A typed number is in the model. */
  readonly qvChange = output<Event>();
  readonly qvFocus = output<FocusEvent>();
  readonly qvBlur = output<FocusEvent>();

  private readonly box = viewChild.required<ElementRef<HTMLElement>>('box');
  private readonly reel = viewChild.required<ElementRef<HTMLElement>>('reel');
  private readonly old = viewChild.required<ElementRef<HTMLElement>>('old');
  private readonly injector = inject(Injector);
  private readonly zone = inject(NgZone);
  /** Kept here, since to ask the page for it would have it laid out in the middle of a change. */
  private rolling?: Animation;

  ngOnChanges({ qvModel }: SimpleChanges<QvVerticalValueSlider>): void {
    if (!qvModel || qvModel.firstChange) return;
    const value = this.qvModel ?? 0;
    if (!this.typing) this.zone.runOutsideAngular(() => this.roll(value, qvModel.previousValue ?? 0));
    else if (Number(this.typing.value) !== value) this.write(value);
  }

  ngAfterViewInit(): void {
    this.write(this.qvModel);
  }

  protected refuse(event: InputEvent): void {
    const allowed = this.qvIncludeRegex();
    if (allowed && ![...(event.data ?? '')].every(character => character.match(allowed))) event.preventDefault();
  }

  protected typed(event: Event): void {
    const box = event.target as HTMLInputElement;
    if (box.validity.badInput) return;
    const value = Number(box.value);
    this.qvModelChange.emit(value);
    this.qvChange.emit(event);
    // The screen may have corrected it to what it was before, of which no change tells.
    afterNextRender(() => this.qvModel !== value && this.write(this.qvModel), { injector: this.injector });
  }

  /** The box while the shopper is in it. */
  private get typing(): HTMLInputElement | undefined {
    const box = this.box().nativeElement;
    return box === document.activeElement ? (box as HTMLInputElement) : undefined;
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
