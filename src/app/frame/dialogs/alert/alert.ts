import { Component, inject, input } from '@angular/core';
import { InterpolatePipe } from '../../filters/interpolate';
import { TranslatePipe } from '../../filters/translate';
import { TrustHtmlPipe } from '../../filters/trust-html';
import { Root } from '../../root';
import { OpenDialog } from '../open-dialog';
import { QvDialog } from '../qv-dialog/qv-dialog';

/** The dialog with which `alert` and `confirm` of `MDesign` show a text or ask a question. */
@Component({
  selector: 'qv-alert',
  imports: [InterpolatePipe, QvDialog, TranslatePipe, TrustHtmlPipe],
  templateUrl: './alert.html',
  styles: `
    p {
      white-space: pre-line;
    }

    p + p {
      margin-block-start: var(--s3);
    }
  `,
})
export class AlertDialog {
  protected readonly dialog = inject(OpenDialog);
  protected readonly root = inject(Root);
  readonly title = input<string>();
  /** Plain text, which is translated. HTML and placeholders such as "{{title}}" are shown as they are. */
  readonly content = input<string | string[]>();
  /** HTML, shown instead of `content`. It may contain placeholders such as "{{title}}" for the fields of `Root`. */
  readonly markup = input<string>();
  readonly ok = input<string>();
  readonly cancel = input<string>();
  /** Whether the action of the OK button can't be undone. */
  readonly isDangerous = input(false);
}
