import { Component, effect, input, model, output } from '@angular/core';
import { ArrowKeys } from './arrow-keys';

/** A few options side by side, of which one can be chosen. `label` returns the text of an option. */
@Component({
  selector: 'qv-radio-options',
  hostDirectives: [ArrowKeys],
  host: { class: 'segments large', '[attr.role]': "qvRoleTab() ? 'tablist' : 'radiogroup'" },
  template: `
    @for (option of options(); track option) {
      <button
        type="button"
        [id]="option.id"
        [attr.role]="qvRoleTab() ? 'tab' : 'radio'"
        [attr.aria-checked]="qvRoleTab() ? null : option === qvModel()"
        [attr.aria-selected]="qvRoleTab() ? option === qvModel() : null"
        [attr.aria-current]="option === qvModel() || null"
        [class.active]="option === qvModel()"
        (click)="qvModel.set(option)"
      >
        {{ label()(option) }}
      </button>
    }
  `,
  styles: `
    :host {
      flex-wrap: wrap;
      gap: var(--s1);
    }

    :host > button {
      flex: 1 0 28%;
      min-height: var(--tap);

      /* Removes the larger area for taps. The button is large enough, and there may be others below it. */
      &::after {
        content: none;
      }
    }

    /* Three or more options have little room on a phone. */
    @media (width < 480px) {
      button:nth-last-child(n + 3),
      button:nth-last-child(n + 3) ~ button {
        font-size: var(--size-s);
      }
    }
  `,
})
export class QvRadioOptions<T extends { id: string | number }> {
  readonly options = input.required<readonly T[]>();
  readonly qvModel = model<T>();
  readonly label = input.required<(option: T) => string>();
  readonly qvRoleTab = input(false);
  /** Emits the chosen option at the start and after every change. */
  readonly qvChange = output<T | undefined>();

  constructor() {
    effect(() => this.qvChange.emit(this.qvModel()));
  }
}
