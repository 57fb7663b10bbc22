import { Component, input } from '@angular/core';
import { TrustHtmlPipe } from '../../../frame/filters/trust-html';

/** The text of the retailer's message. Loaded later, because it needs 3 KB of code that makes markup safe. */
@Component({
  selector: 'message-text',
  imports: [TrustHtmlPipe],
  template: '<div [innerHTML]="text() | trustHtml"></div>',
  styles: ':host { display: block; }',
})
export class MessageText {
  readonly text = input<string>();
}
