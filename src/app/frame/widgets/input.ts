import { Component, ElementRef, ViewEncapsulation, inject } from '@angular/core';

/**
 * A field whose label moves up when the field has the focus, a value or a placeholder. A button with the class
 * "ico-btn" shows and hides a password:
 *
 *     <qv-input><label for="email">Email</label><input id="email" type="email" /></qv-input>
 *
 * No screen uses this component: forms use the class `.field`.
 */
@Component({
  selector: 'qv-input',
  encapsulation: ViewEncapsulation.None,
  host: { '[class.floating-label]': 'isFloating', '(click)': 'togglePassword($event)' },
  template: '<ng-content />',
  styles: `
    qv-input {
      position: relative;
      display: block;

      > label {
        position: absolute;
        inset: var(--s4) 13px auto;
        overflow: hidden;
        color: var(--text-soft);
        line-height: 1.5;
        text-overflow: ellipsis;
        white-space: nowrap;
        pointer-events: none;
        transition:
          font-size var(--motion),
          inset var(--motion);
      }

      > input {
        height: 56px;
        padding-block: var(--s6) var(--s1);
      }

      > .ico-btn {
        position: absolute;
        inset-block-start: 6px;
        inset-inline-end: 2px;
      }

      &.floating-label > label {
        inset-block-start: var(--s2);
        font-size: var(--size-xs);
      }
    }
  `,
})
export class QvInput {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private isPassword?: boolean;

  private get input(): HTMLInputElement | null {
    return this.element.querySelector('input');
  }

  protected get isFloating(): boolean {
    const { input } = this;
    this.isPassword ??= input?.type === 'password';
    return (
      !!input &&
      (!!input.placeholder || !!input.value.trim() || input.type === 'date' || input === document.activeElement)
    );
  }

  protected togglePassword({ target }: Event): void {
    const { input } = this;
    if (!input || !this.isPassword || !(target as Element).closest('button.ico-btn')) return;
    input.type = input.type === 'password' ? 'text' : 'password';
  }
}
