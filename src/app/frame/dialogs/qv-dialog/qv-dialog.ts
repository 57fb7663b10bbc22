import { Component, ElementRef, inject, input, viewChild } from '@angular/core';
import { restoreScrollOnBack } from '../keep-scrolled';
import { OpenDialog } from '../open-dialog';
import { IconButton } from '../../widgets/icon-button';

/**
 * The usual layout of a dialog: a heading, content that scrolls, and buttons that stay visible. The main button comes
 * first.
 *
 *     <qv-dialog heading="Payment Error">
 *       <p>Check your card</p>
 *       <button class="button" actions (click)="dialog.hide(true)">Try again</button>
 *       <button class="button second" actions (click)="dialog.cancel()">Cancel</button>
 *     </qv-dialog>
 */
@Component({
  selector: 'qv-dialog',
  imports: [IconButton],
  templateUrl: './qv-dialog.html',
  styleUrl: './qv-dialog.scss',
})
export class QvDialog {
  private readonly dialog = inject(OpenDialog);
  readonly heading = input<string>();
  /** Whether the heading is only for screen readers, because the content has a visible heading of its own. */
  readonly isHeadingUnseen = input(false);
  /** Called by the close button. If it is null, there is no such button. */
  readonly close = input<(() => void) | null>(() => this.dialog.cancel());
  /** Called by the "back" button, for dialogs with several steps. If it is null, there is no such button. */
  readonly back = input<(() => void) | null>(null);
  /** The heading and the text that label the dialog have this id, followed by "-title" or "-text". */
  protected readonly id = this.dialog.id;
  /**
   * Whether the text labels the dialog, too, as in an alert. A dialog without a heading is always labelled by its text.
   */
  protected readonly isNamedByText = this.dialog.options.role === 'alertdialog';
  private readonly content = viewChild.required<ElementRef<HTMLElement>>('content');

  constructor() {
    restoreScrollOnBack(() => this.content().nativeElement);
  }
}
