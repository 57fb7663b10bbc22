import { CdkDialogContainer, DialogRef } from '@angular/cdk/dialog';
import { Component, inject, input } from '@angular/core';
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
export class QvDialog {
  private readonly design = inject(MDesign);
  readonly heading = input<string>();
  /** What the close button does; without a button when null. */
  readonly close = input<(() => void) | null>(() => this.design.cancel());
  /** Leads to what the dialog showed before, where there is such. */
  readonly back = input<(() => void) | null>(null);
  protected readonly id = `dialog-${++count}`;

  constructor() {
    const { config, containerInstance } = inject(DialogRef);
    const text = config.role === 'alertdialog' ? ` ${this.id}-text` : '';
    (containerInstance as CdkDialogContainer)._addAriaLabelledBy(this.id + text);
  }
}
