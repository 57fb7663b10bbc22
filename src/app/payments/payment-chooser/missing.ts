import { Component, input } from '@angular/core';
import { TranslatePipe } from '../../frame/filters/translate';
import type { ValidationResult } from '../../checkout/types';

/** Shows the text of `problem` if the problem concerns the element with the selector `at`. */
@Component({
  selector: 'missing',
  imports: [TranslatePipe],
  host: { class: 'problem', role: 'alert' },
  template: `
    @if (problem()?.selector === at()) {
      {{ problem()?.msg | translate }}
    }
  `,
  styles: `
    :host {
      display: block;
      margin-block-start: var(--s1);
    }

    :host:empty {
      display: none;
    }
  `,
})
export class Missing {
  readonly at = input.required<string>();
  readonly problem = input<ValidationResult>();
}
