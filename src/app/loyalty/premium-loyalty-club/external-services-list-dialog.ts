import { Component, inject, input } from '@angular/core';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TrustHtmlPipe } from '../../frame/filters/trust-html';

/** A dialog with the other shops and services that accept the club's points. */
@Component({
  selector: 'external-services-list-dialog',
  host: { '(click)': 'closeOnLinkClick($event)' },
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

  /** Closes the dialog after a tap on a link, because another screen can't open while the dialog is open. */
  protected closeOnLinkClick({ target }: Event): void {
    if ((target as Element).closest('a')) this.dialog.hide();
  }
}
