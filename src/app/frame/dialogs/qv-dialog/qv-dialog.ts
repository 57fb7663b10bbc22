import { Component, ElementRef, inject, input, viewChild } from '@angular/core';
import { keepScrolled } from '../keep-scrolled';
import { OpenDialog } from '../open-dialog';
import { IconButton } from '../../widgets/icon-button';

/**
 * The usual inside of a dialog: heading, content that scrolls, buttons that stay in sight, the one to press first.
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
  /** The heading only names the dialog, whose content has one of its own. */
  readonly isHeadingUnseen = input(false);
  /** What the close button does; without a button when null. */
  readonly close = input<(() => void) | null>(() => this.dialog.cancel());
  /** Leads to what the dialog showed before, where there is such. */
  readonly back = input<(() => void) | null>(null);
  /** What names the dialog has this and "-title" or "-text" as its id. */
  protected readonly id = this.dialog.id;
  /** An alert is named by its whole text, as is a dialog without a heading. */
  protected readonly isNamedByText = this.dialog.options.role === 'alertdialog';
  private readonly content = viewChild.required<ElementRef<HTMLElement>>('content');

  constructor() {
    keepScrolled(() => this.content().nativeElement);
  }
}
