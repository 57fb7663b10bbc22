import { Component, input } from '@angular/core';
import { TrustHtmlPipe } from '../../../frame/filters/trust-html';

/**
 * The text of the retailer's message. Loaded after the home screen, because the code that makes its markup safe is
 * large (3 KB).
 */
@Component({
  selector: 'message-text',
  imports: [TrustHtmlPipe],
  template: '<div [innerHTML]="text() | trustHtml"></div>',
  styles: ':host { display: block; }',
})
export class MessageText {
  readonly text = input<string>();
}
