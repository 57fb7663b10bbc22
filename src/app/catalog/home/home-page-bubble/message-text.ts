import { Component, input } from '@angular/core';
import { TrustHtmlPipe } from '../../../frame/filters/trust-html';

/** The text of the retailer's message. It may have markup, and what cleans that would weigh 3 KB of the first load. */
@Component({
  selector: 'message-text',
  imports: [TrustHtmlPipe],
  template: '<div [innerHTML]="text() | trustHtml"></div>',
  styles: ':host { display: block; }',
})
export class MessageText {
  readonly text = input<string>();
}
