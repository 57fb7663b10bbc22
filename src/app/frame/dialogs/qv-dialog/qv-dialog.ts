import { CdkDialogContainer, DialogRef } from '@angular/cdk/dialog';
import { Component, OnDestroy, inject, input } from '@angular/core';
import { TranslatePipe } from '../../filters/translate';
import { QvIcon } from '../../icons/icon';
import { MDesign } from '../m-design';

let count = 0;

/**
 * The usual inside of a dialog: heading, content that scrolls, buttons that stay in sight, the one to press first.
 *
 *     <qv-dialog heading="Payment Error">
 *       <p>Check your card</p>
 *       <button class="button" actions (click)="mDesign.hide(true)">Try again</button>
 *       <button class="button second" actions (click)="mDesign.cancel()">Cancel</button>
 *     </qv-dialog>
 */
@Component({
  selector: 'qv-dialog',
  imports: [QvIcon, TranslatePipe],
  templateUrl: './qv-dialog.html',
  styleUrl: './qv-dialog.scss',
})
export class QvDialog implements OnDestroy {
  private readonly design = inject(MDesign);
  readonly heading = input<string>();
  /** The heading only names the dialog, whose content has one of its own. */
  readonly isHeadingUnseen = input(false);
  /** What the close button does; without a button when null. */
  readonly close = input<(() => void) | null>(() => this.design.cancel());
  /** Leads to what the dialog showed before, where there is such. */
  readonly back = input<(() => void) | null>(null);
  protected readonly id = `dialog-${++count}`;
  /** An alert is named by its whole text, as is a dialog without a heading. */
  protected readonly isNamedByText = inject(DialogRef).config.role === 'alertdialog';
  private readonly container = inject(DialogRef).containerInstance as CdkDialogContainer;
  private readonly names = `${this.id} ${this.id}-text`;

  constructor() {
    // Not for others, says the kit: its version is pinned, and with another one a dialog may lose its name.
    this.container._addAriaLabelledBy(this.names);
  }

  ngOnDestroy(): void {
    this.container._removeAriaLabelledBy(this.names);
  }
}
