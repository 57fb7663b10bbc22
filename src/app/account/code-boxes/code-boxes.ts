import {
  Component,
  ElementRef,
  OnDestroy,
  afterNextRender,
  computed,
  effect,
  inject,
  input,
  model,
  output,
} from '@angular/core';
import { TranslatePipe } from '../../frame/filters/translate';
import { findCode, parseDigits } from '../../frame/typed';

/** The browser API that reads a one-time code from a text message. Not every browser has it. */
interface SmsCredentials {
  get(options: { otp: { transport: string[] }; signal: AbortSignal }): Promise<{ code?: string } | null>;
}

/**
 * A field for a one-time code, with a box for each digit. `complete` is emitted when the whole code is filled in at
 * once, because the shopper pastes it or the phone fills it in.
 */
@Component({
  selector: 'code-boxes',
  imports: [TranslatePipe],
  template: `
    @for (place of places(); track place) {
      <input
        type="text"
        inputmode="numeric"
        pattern="[0-9]*"
        enterkeyhint="done"
        [autocomplete]="place ? 'off' : 'one-time-code'"
        [attr.aria-label]="('Digit' | translate) + ' ' + (place + 1)"
        [value]="digits[place] ?? ''"
        (focus)="handleFocus(place)"
        (input)="handleInput(place)"
        (keydown.backspace)="handleBackspace(place)"
        (paste)="handlePaste($event)"
      />
    }
  `,
  styleUrl: './code-boxes.scss',
  host: { role: 'group', dir: 'ltr' },
})
export class CodeBoxes implements OnDestroy {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  readonly length = input.required<number>();
  /** The digits so far; shorter than `length` until every box has one. */
  readonly code = model('');
  readonly complete = output<string>();

  protected readonly places = computed(() => Array.from({ length: this.length() }, (_, place) => place));
  protected digits: (string | undefined)[] = [];
  private waiting?: AbortController;

  constructor() {
    effect(() => {
      const code = this.code();
      if (code === this.digits.join('')) return;
      this.digits = [...code];
      // The code was emptied, so that the shopper can enter another one.
      if (!code) this.getBox(0)?.focus();
    });
    afterNextRender(() => {
      this.getBox(0)?.focus();
      this.fillFromNextMessage();
    });
  }

  ngOnDestroy(): void {
    this.waiting?.abort();
  }

  /** Lets the phone fill in the code from its next text message. Call this again whenever another code is sent. */
  fillFromNextMessage(): void {
    if (!('OTPCredential' in window)) return;
    this.waiting?.abort();
    const { signal } = (this.waiting = new AbortController());
    (navigator.credentials as unknown as SmsCredentials).get({ otp: { transport: ['sms'] }, signal }).then(
      answer => answer?.code && this.fillInCode(answer.code),
      error => signal.aborted || console.error(error),
    );
  }

  protected getBox(place: number): HTMLInputElement | undefined {
    return this.element.querySelectorAll('input')[place];
  }

  /**
   * Called when a box gets the focus. Moves the focus to the first empty box if that comes earlier, so that the code
   * has no gaps.
   */
  protected handleFocus(place: number): void {
    const next = this.places().findIndex(each => !this.digits[each]);
    if (next >= 0 && next < place) this.getBox(next)!.focus();
    else this.getBox(place)!.select();
  }

  protected handleInput(place: number): void {
    const box = this.getBox(place)!;
    const typed = parseDigits(box.value).replace(/\D/g, '');
    // The phone's keyboard may put the whole code into one box.
    if (typed.length > 2) return this.fillInCode(box.value);
    // If the box already had a digit, the new digit replaces it.
    const before = this.digits[place];
    const digit = typed.length > 1 && before && typed.endsWith(before) ? typed[0] : (typed.at(-1) ?? '');
    this.digits[place] = box.value = digit;
    this.updateCode();
    if (digit) this.getBox(place + 1)?.focus();
  }

  protected handleBackspace(place: number): void {
    if (!this.getBox(place)!.value) this.getBox(place - 1)?.focus();
  }

  protected handlePaste(event: ClipboardEvent): void {
    event.preventDefault();
    this.fillInCode(event.clipboardData?.getData('text/plain') ?? '');
  }

  private fillInCode(text: string): void {
    const code = findCode(text, this.length());
    if (!code) {
      console.error('Length mismatch in otp code from sms and otp code inputs');
      return this.writeDigits();
    }
    this.digits = [...code];
    this.writeDigits();
    this.updateCode();
    (document.activeElement as HTMLElement | null)?.blur();
    this.complete.emit(code);
  }

  /**
   * Writes the digits into the boxes. The template's binding alone wouldn't replace text that the phone has put there.
   */
  private writeDigits(): void {
    this.places().forEach(place => (this.getBox(place)!.value = this.digits[place] ?? ''));
  }

  private updateCode(): void {
    this.code.set(
      this.places()
        .map(place => this.digits[place] ?? '')
        .join(''),
    );
  }
}
