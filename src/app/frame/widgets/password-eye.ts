import { Component, ElementRef, afterNextRender, booleanAttribute, inject, input } from '@angular/core';
import { QvIcon } from '../icons/icon';
import { TranslatePipe } from '../filters/translate';
import { IconButton } from './icon-button';

let parts = 0;

/**
 * A button with an eye for the password input in the same container. The password is readable while the button is held
 * down. With `toggles`, each tap shows or hides the password instead.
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
    /* Placed over the end of the input before it. */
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
    // The label may also contain the field's error message, which gets its id during the first rendering.
    // `excludeEyeFromLabel` gives new ids to all parts of the label that have none, so it has to wait.
    afterNextRender(() => this.excludeEyeFromLabel());
  }

  /** Names the field after all parts of its label except this button, whose text doesn't belong to the field's name. */
  private excludeEyeFromLabel(): void {
    const { field } = this;
    const said = [...(field?.labels?.[0]?.children ?? [])].filter(part => part !== field && part !== this.element);
    for (const part of said) part.id ||= `password_label_${parts++}`;
    if (said.length) field!.setAttribute('aria-labelledby', said.map(({ id }) => id).join(' '));
  }

  /**
   * The nearest password input. When it is found, it gets room for the eye, and spelling corrections are turned off.
   */
  protected get field(): HTMLInputElement | null {
    for (let near = this.element.parentElement; near && !this.input; near = near.parentElement) {
      this.input = near.querySelector<HTMLInputElement>('input[type=password]');
      if (!this.input) continue;
      this.input.style.paddingInlineEnd = 'var(--tap)';
      // The browser must not correct a password that is readable.
      this.input.autocapitalize = 'off';
      this.input.spellcheck = false;
    }
    return this.input ?? null;
  }

  protected get isReadable(): boolean {
    return this.field?.type === 'text';
  }

  /**
   * Shows or hides the password by changing the input's type, so that the page never contains a copy of the password.
   */
  protected show(readable: boolean): void {
    this.field!.type = readable ? 'text' : 'password';
  }
}
