import { Component, input } from '@angular/core';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TrustHtmlPipe } from '../../frame/filters/trust-html';

/** The other shops and services that take the points. */
@Component({
  selector: 'external-services-list-dialog',
  imports: [QvDialog, TrustHtmlPipe],
  template: `
    <qv-dialog>
      <div class="markup" [innerHTML]="markup() | trustHtml"></div>
    </qv-dialog>
  `,
})
export class ExternalServicesListDialog {
  readonly markup = input.required<string>();
}
