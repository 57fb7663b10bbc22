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
import { codeIn, digitsIn } from '../../frame/typed';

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
        (focus)="enter(place)"
        (input)="type(place)"
        (keydown.backspace)="back(place)"
        (paste)="paste($event)"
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
      if (!code) this.box(0)?.focus();
    });
    afterNextRender(() => {
      this.box(0)?.focus();
      this.waitForMessage();
    });
  }

  ngOnDestroy(): void {
    this.waiting?.abort();
  }

  /** Lets the phone fill in the code from its next text message. Call this again whenever another code is sent. */
  waitForMessage(): void {
    if (!('OTPCredential' in window)) return;
    this.waiting?.abort();
    const { signal } = (this.waiting = new AbortController());
    (navigator.credentials as unknown as SmsCredentials).get({ otp: { transport: ['sms'] }, signal }).then(
      answer => answer?.code && this.fill(answer.code),
      error => signal.aborted || console.error(error),
    );
  }

  protected box(place: number): HTMLInputElement | undefined {
    return this.element.querySelectorAll('input')[place];
  }

  /**
   * Called when a box gets the focus. Moves the focus to the first empty box if that comes earlier, so that the code
   * has no gaps.
   */
  protected enter(place: number): void {
    const next = this.places().findIndex(each => !this.digits[each]);
    if (next >= 0 && next < place) this.box(next)!.focus();
    else this.box(place)!.select();
  }

  protected type(place: number): void {
    const box = this.box(place)!;
    const typed = digitsIn(box.value).replace(/\D/g, '');
    // The phone's keyboard may put the whole code into one box.
    if (typed.length > 2) return this.fill(box.value);
    // If the box already had a digit, the new digit replaces it.
    const before = this.digits[place];
    const digit = typed.length > 1 && before && typed.endsWith(before) ? typed[0] : (typed.at(-1) ?? '');
    this.digits[place] = box.value = digit;
    this.tell();
    if (digit) this.box(place + 1)?.focus();
  }

  protected back(place: number): void {
    if (!this.box(place)!.value) this.box(place - 1)?.focus();
  }

  protected paste(event: ClipboardEvent): void {
    event.preventDefault();
    this.fill(event.clipboardData?.getData('text/plain') ?? '');
  }

  private fill(text: string): void {
    const code = codeIn(text, this.length());
    if (!code) {
      console.error('Length mismatch in otp code from sms and otp code inputs');
      return this.show();
    }
    this.digits = [...code];
    this.show();
    this.tell();
    (document.activeElement as HTMLElement | null)?.blur();
    this.complete.emit(code);
  }

  /**
   * Writes the digits into the boxes. The template's binding alone wouldn't replace text that the phone has put there.
   */
  private show(): void {
    this.places().forEach(place => (this.box(place)!.value = this.digits[place] ?? ''));
  }

  private tell(): void {
    this.code.set(
      this.places()
        .map(place => this.digits[place] ?? '')
        .join(''),
    );
  }
}
