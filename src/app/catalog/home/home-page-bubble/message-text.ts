import { Component, input } from '@angular/core';
import { TrustHtmlPipe } from '../../../frame/filters/trust-html';

/**
 * The text of the retailer's message. It is a component of its own, so that the home screen can open before the code
 * that makes the text's markup safe is loaded.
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
