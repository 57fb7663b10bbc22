import { Component, ElementRef, inject, input } from '@angular/core';
import { QvIcon } from '../../frame/icons/icon';

/** A "?" button beside a field. A tap shows the content of this element as help, and a tap elsewhere hides it. */
@Component({
  selector: 'field-help',
  imports: [QvIcon],
  host: { '(document:click)': 'closeOnOutsideClick($event)' },
  template: `
    <button
      type="button"
      class="icon-button"
      [attr.aria-expanded]="isOpen"
      [attr.aria-label]="label() + '?'"
      (click)="isOpen = !isOpen"
    >
      <qv-icon name="qv-icons-preview-question" />
    </button>
    @if (isOpen) {
      <div class="notice"><ng-content /></div>
    }
  `,
  styles: `
    :host {
      display: contents;
    }

    .notice {
      flex-basis: 100%;
      font-size: var(--size-s);
    }
  `,
})
export class FieldHelp {
  private readonly element = inject<ElementRef<Element>>(ElementRef).nativeElement;
  /** Name of the field that the help explains. */
  readonly label = input.required<string>();
  protected isOpen = false;

  protected closeOnOutsideClick({ target }: Event): void {
    if (!this.element.contains(target as Node)) this.isOpen = false;
  }
}
