import { CdkDialogContainer } from '@angular/cdk/dialog';
import { CdkPortalOutlet } from '@angular/cdk/portal';
import { Component, ViewEncapsulation } from '@angular/core';

/** What holds a dialog: a sheet at a phone's lower edge, a card in the middle of a larger window. */
@Component({
  selector: 'qv-dialog-container',
  imports: [CdkPortalOutlet],
  template: '<ng-template cdkPortalOutlet />',
  styleUrl: './container.scss',
  encapsulation: ViewEncapsulation.None,
})
export class DialogContainer extends CdkDialogContainer {
  /** After a tap beside it. Its first field would bring a phone's keyboard back. */
  override _recaptureFocus(): void {
    this._elementRef.nativeElement.focus();
  }
}
