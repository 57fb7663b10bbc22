import { KeyValuePipe } from '@angular/common';
import { Component, input } from '@angular/core';

/**
 * Lists the back end's error messages as the app shows them. For developers only, who have to open it by their own
 * code.
 */
@Component({
  selector: 'qv-api-testing',
  imports: [KeyValuePipe],
  template: `
    <header><h1>API response testing</h1></header>
    <ul class="rows">
      @for (error of errors() | keyvalue; track error.key) {
        <li>{{ error.value }}</li>
      }
    </ul>
    <footer></footer>
  `,
})
export class ApiTesting {
  readonly errors = input<Record<string, string>>({});
}
