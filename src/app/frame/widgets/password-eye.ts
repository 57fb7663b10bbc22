import { Component, ElementRef, afterNextRender, booleanAttribute, inject, input } from '@angular/core';
import { QvIcon } from '../icons/icon';
import { TranslatePipe } from '../filters/translate';
import { IconButton } from './icon-button';

let parts = 0;

/**
 * An eye beside a password input, in the same container: the password is readable while the eye is held or, with
 * `toggles`, from one tap to the next.
 */
@Component({
  selector: 'password-eye',
  imports: [IconButton, QvIcon, TranslatePipe],
  template: `
    @if (toggles() && field) {
      <button
        type="button"
        class="icon-button"
        [attr.aria-label]="'show password' | translate"
        [attr.aria-pressed]="isReadable"
        (mousedown)="$event.preventDefault()"
        (click)="show(!isReadable)"
        (document:submit)="show(false)"
      >
        <qv-icon [name]="isReadable ? 'eye-off' : 'ms-visibility'" />
      </button>
    } @else if (field?.value) {
      <button
        icon="ms-visibility"
        label="show password"
        (pointerdown)="$event.preventDefault(); show(true)"
        (document:pointerup)="show(false)"
        (document:pointercancel)="show(false)"
        (keydown.enter)="show(true)"
        (keydown.space)="show(true)"
        (keyup)="show(false)"
        (blur)="show(false)"
      ></button>
    }
  `,
  styles: `
    /* Over the end of the input that it follows. */
    :host {
      display: flex;
      justify-content: flex-end;
      height: 46px;
      margin-block-start: -47px;
      color: var(--text-soft);
      pointer-events: none;
    }

    button {
      pointer-events: auto;
    }
  `,
})
export class PasswordEye {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  readonly toggles = input(false, { transform: booleanAttribute });
  private input?: HTMLInputElement | null;

  constructor() {
    // By then what is wrong with the field has its id.
    afterNextRender(() => this.nameField());
  }

  /** The field is called by all that its label says but for the eye, which isn't a part of its name. */
  private nameField(): void {
    const { field } = this;
    const said = [...(field?.labels?.[0]?.children ?? [])].filter(part => part !== field && part !== this.element);
    for (const part of said) part.id ||= `password_label_${parts++}`;
    if (said.length) field!.setAttribute('aria-labelledby', said.map(({ id }) => id).join(' '));
  }

  /** The nearest password input. */
  protected get field(): HTMLInputElement | null {
    for (let near = this.element.parentElement; near && !this.input; near = near.parentElement) {
      this.input = near.querySelector<HTMLInputElement>('input[type=password]');
      if (!this.input) continue;
      this.input.style.paddingInlineEnd = 'var(--tap)';
      // What is readable isn't a word to correct.
      this.input.autocapitalize = 'off';
      this.input.spellcheck = false;
    }
    return this.input ?? null;
  }

  protected get isReadable(): boolean {
    return this.field?.type === 'text';
  }

  /** The input itself changes its kind, so that no copy of the password is ever in the page. */
  protected show(readable: boolean): void {
    this.field!.type = readable ? 'text' : 'password';
  }
}
