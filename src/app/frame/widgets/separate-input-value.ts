import {
  Component,
  ElementRef,
  Input,
  OnChanges,
  SimpleChanges,
  inject,
  Injector,
  afterNextRender,
  input,
  output,
  viewChildren,
} from '@angular/core';

/**
 * Several small boxes for typing one value, such as a code from a text message. No screen uses this component: codes
 * are typed into `CodeBoxes`.
 */
@Component({
  selector: 'qv-separate-input-value',
  template: `
    @for (box of pieces; track $index) {
      <input
        #box
        autocomplete="one-time-code"
        [type]="inputType()"
        [attr.aria-label]="$index + 1 + ' / ' + pieces.length"
        [attr.tabindex]="$index > lastFilled ? -1 : null"
        [value]="box"
        (input)="onTyped($index)"
        (focus)="$index > lastFilled && setCaret(lastFilled, inputLength())"
        (keydown.backspace)="goToPreviousBox($index)"
      />
    }
  `,
  styles: `
    /* Codes are written from left to right in all languages. */
    :host {
      display: flex;
      gap: var(--s2);
      justify-content: center;
      direction: ltr;
    }

    :host > input {
      flex: 1;
      width: 0;
      max-width: 48px;
      height: 56px;
      padding: 0;
      font-size: var(--size-l);
      font-weight: var(--strong);
      text-align: center;
    }
  `,
})
export class QvSeparateInputValue implements OnChanges {
  /** The whole value. */
  @Input({ required: true }) qvModel?: string | null;
  readonly qvModelChange = output<string>();
  readonly modelLength = input.required<number>();
  /** The number of characters in each box. */
  readonly inputLength = input(1);
  readonly inputType = input('text');

  protected pieces: string[] = [];
  private readonly boxes = viewChildren<ElementRef<HTMLInputElement>>('box');
  private readonly injector = inject(Injector);

  ngOnChanges({ qvModel }: SimpleChanges<QvSeparateInputValue>): void {
    const before = this.pieces.join('');
    this.splitValue(this.qvModel ?? '');
    if (!qvModel || qvModel.firstChange || before === this.pieces.join('')) return;
    afterNextRender(() => this.setCaret(this.lastFilled, this.inputLength()), { injector: this.injector });
  }

  /** The index of the last box that isn't empty, or 0 if all are empty. */
  protected get lastFilled(): number {
    return Math.max(0, this.pieces.findLastIndex(Boolean));
  }

  protected onTyped(index: number): void {
    const boxes = this.boxes().map(box => box.nativeElement);
    const caret = boxes[index].selectionStart ?? 0;
    const value = boxes
      .map(box => box.value)
      .join('')
      .slice(0, this.modelLength());
    this.splitValue(value);
    boxes.forEach((box, i) => (box.value = this.pieces[i]));
    if (value !== this.qvModel) this.qvModelChange.emit(value);
    this.setCaret(index, caret);
  }

  /** Moves to the previous box when the shopper deletes at the start of a box. */
  protected goToPreviousBox(index: number): void {
    if (index && !this.boxes()[index].nativeElement.selectionEnd) this.setCaret(index - 1, this.inputLength());
  }

  /** Moves the caret to a position in a box. A position after the end of the box continues in the next boxes. */
  protected setCaret(index: number, caret: number): void {
    const length = this.inputLength();
    const further = Math.max(0, Math.ceil(caret / length) - 1);
    const at = Math.min(index + further, this.lastFilled);
    const box = this.boxes()[at].nativeElement;
    box.focus();
    caret = at < index ? length : caret - (at - index) * length;
    box.setSelectionRange(caret, caret);
  }

  private splitValue(value: string): void {
    const length = this.inputLength();
    this.pieces = Array.from({ length: Math.ceil(this.modelLength() / length) }, (_, i) =>
      value.slice(i * length, (i + 1) * length),
    );
  }
}
