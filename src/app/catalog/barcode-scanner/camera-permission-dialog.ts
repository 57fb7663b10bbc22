import { Component, inject, input } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { QvIcon } from '../../frame/icons/icon';

/** Asks the shopper to allow the camera in the phone's settings. Closes with true when they want to. */
@Component({
  selector: 'camera-permission-dialog',
  imports: [QvDialog, QvIcon],
  template: `
    <qv-dialog [heading]="title()" [close]="null">
      <div class="empty">
        <qv-icon name="ms-no-photography" />
        <p>{{ text() }}</p>
      </div>
      <button type="button" class="button" actions (click)="design.hide(true)">{{ allow() }}</button>
      <button type="button" class="button second" actions (click)="design.cancel()">{{ notAllow() }}</button>
    </qv-dialog>
  `,
})
export class CameraPermissionDialog {
  protected readonly design = inject(MDesign);
  readonly title = input.required<string>();
  readonly text = input.required<string>();
  readonly allow = input.required<string>();
  readonly notAllow = input.required<string>();
}
