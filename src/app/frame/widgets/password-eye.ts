import { Component, ElementRef, inject } from '@angular/core';
import { QvIcon } from '../icons/icon';
import { TranslatePipe } from '../filters/translate';

/** An eye beside a password input, in the same container: the password is readable while the eye is held. */
@Component({
  selector: 'password-eye',
  imports: [QvIcon, TranslatePipe],
  template: `
    @if (field?.value) {
      <button
        type="button"
        class="icon-button"
        [attr.aria-label]="'show password' | translate"
        (pointerdown)="$event.preventDefault(); show(true)"
        (document:pointerup)="show(false)"
        (document:pointercancel)="show(false)"
        (keydown.enter)="show(true)"
        (keydown.space)="show(true)"
        (keyup)="show(false)"
        (blur)="show(false)"
      >
        <qv-icon name="ms-visibility" />
      </button>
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
  private input?: HTMLInputElement | null;

  /** The nearest password input. */
  protected get field(): HTMLInputElement | null {
    for (let near = this.element.parentElement; near && !this.input; near = near.parentElement) {
      this.input = near.querySelector<HTMLInputElement>('input[type=password]');
      if (this.input) this.input.style.paddingInlineEnd = 'var(--tap)';
    }
    return this.input ?? null;
  }

  /** The input itself changes its kind, so that no copy of the password is ever in the page. */
  protected show(readable: boolean): void {
    this.field!.type = readable ? 'text' : 'password';
  }
}
