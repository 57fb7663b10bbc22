import { Component, inject, input } from '@angular/core';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import type { NavigationSettings, ViewerSettings } from './settings';
import { View360 } from './view-360';

/**
 * Shows a 360° viewer in a dialog. To open it, call `design.dialog({ load, inputs: { config, navigation }, fullscreen:
 * true })`. No screen does so yet.
 */
@Component({
  selector: 'view-360-lightbox',
  imports: [QvDialog, View360],
  template: `
    <qv-dialog [close]="navigation().showClose === false ? null : close">
      <div class="room"><view-360 [config]="config()" [navigation]="navigation()" /></div>
    </qv-dialog>
  `,
  styles: '.room { position: relative; height: 100%; }',
})
export class View360Lightbox {
  private readonly dialog = inject(OpenDialog);
  readonly config = input.required<Partial<ViewerSettings>>();
  readonly navigation = input<Partial<NavigationSettings>>({});
  protected readonly close = () => this.dialog.hide();
}
