import { Component, input } from '@angular/core';
import { QvDialog } from '../dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../filters/translate';

@Component({
  selector: 'qv-unbuilt-dialog',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="name() | translate">
      <p>{{ 'Coming soon' | translate }}</p>
      <data hidden>{{ value() }}</data>
    </qv-dialog>
  `,
})
export class UnbuiltDialog {
  readonly name = input('');
  readonly value = input('');
}
