import { CdkDialogContainer } from '@angular/cdk/dialog';
import { CdkPortalOutlet } from '@angular/cdk/portal';
import { Component, ViewEncapsulation } from '@angular/core';

/**
 * The container of each dialog. It is usually a sheet at the lower edge of a phone's screen, or a card in the middle of
 * a larger window.
 */
@Component({
  selector: 'qv-dialog-container',
  imports: [CdkPortalOutlet],
  template: '<ng-template cdkPortalOutlet />',
  styleUrl: './container.scss',
  encapsulation: ViewEncapsulation.None,
})
export class DialogContainer extends CdkDialogContainer {
  /**
   * Called after a tap outside the dialog. Doesn't focus the first field, because that would open a phone's keyboard
   * again.
   */
  override _recaptureFocus(): void {
    this._elementRef.nativeElement.focus();
  }
}
