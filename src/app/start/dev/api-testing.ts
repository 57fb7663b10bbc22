import { KeyValuePipe } from '@angular/common';
import { Component, input } from '@angular/core';

/** Lists error messages of the back end, for developers. No screen uses it: add it to a template to see it. */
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
