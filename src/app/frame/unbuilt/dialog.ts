import { Component, input } from '@angular/core';
import { QvDialog } from '../dialogs/qv-dialog/qv-dialog';

@Component({
  selector: 'qv-unbuilt-dialog',
  template: '<qv-dialog [heading]="name()">{{ value() }}</qv-dialog>',
  imports: [QvDialog],
})
export class UnbuiltDialog {
  readonly name = input('');
  readonly value = input('');
}
