import { Component, inject, input } from '@angular/core';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TrustHtmlPipe } from '../../frame/filters/trust-html';

/** The other shops and services that take the points. */
@Component({
  selector: 'external-services-list-dialog',
  host: { '(click)': 'leave($event)' },
  imports: [QvDialog, TrustHtmlPipe],
  template: `
    <qv-dialog>
      <div class="markup" [innerHTML]="markup() | trustHtml"></div>
    </qv-dialog>
  `,
})
export class ExternalServicesListDialog {
  private readonly dialog = inject(OpenDialog);
  readonly markup = input.required<string>();

  /** A link of this shop leads to a screen, over which the dialog wouldn't let it go. */
  protected leave({ target }: Event): void {
    if ((target as Element).closest('a')) this.dialog.hide();
  }
}
