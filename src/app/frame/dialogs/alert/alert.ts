import { Component, inject, input } from '@angular/core';
import { InterpolatePipe } from '../../filters/interpolate';
import { TranslatePipe } from '../../filters/translate';
import { TrustHtmlPipe } from '../../filters/trust-html';
import { Root } from '../../root';
import { OpenDialog } from '../open-dialog';
import { QvDialog } from '../qv-dialog/qv-dialog';

/** Says something, or asks whether to go on. Opened by `alert` and `confirm` of `MDesign`. */
@Component({
  selector: 'qv-alert',
  imports: [InterpolatePipe, QvDialog, TranslatePipe, TrustHtmlPipe],
  templateUrl: './alert.html',
  styles: `
    div,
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
  /** Plain text: markup and braces show as characters. */
  readonly content = input<string | string[]>();
  /** A text of the app's own: may hold markup and "{{...}}" of `Root`. */
  readonly markup = input<string>();
  readonly ok = input<string>();
  readonly cancel = input<string>();
  /** What OK does can't be undone. */
  readonly isDangerous = input(false);
}
