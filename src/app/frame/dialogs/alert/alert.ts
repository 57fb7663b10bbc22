import { Component, inject, input } from '@angular/core';
import { MDesign } from '../m-design';
import { QvDialog } from '../qv-dialog/qv-dialog';

/** Says something, or asks whether to go on. Opened by `alert` and `confirm` of `MDesign`. */
@Component({
  selector: 'qv-alert',
  imports: [QvDialog],
  templateUrl: './alert.html',
  styles: 'div { white-space: pre-line; }',
})
export class AlertDialog {
  protected readonly design = inject(MDesign);
  readonly title = input<string>();
  readonly content = input<string>();
  readonly markup = input<string>();
  readonly ok = input<string>();
  readonly cancel = input<string>();
}
