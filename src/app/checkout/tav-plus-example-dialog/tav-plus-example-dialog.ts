import { Component, inject } from '@angular/core';
import { Config } from '../../frame/config/config';
import { CONTENT_HOST } from '../../frame/content-host';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';

/** Shows where a Tav Plus voucher carries its numbers. */
@Component({
  selector: 'qv-tav-plus-example-dialog',
  imports: [QvDialog],
  template: '<qv-dialog><img [src]="picture" alt="Tav Plus" /></qv-dialog>',
  styles: 'img { margin: auto; }',
})
export class TavPlusExampleDialog {
  private readonly culture = inject(Config).language.culture;
  protected readonly picture = `${CONTENT_HOST}/global/frontend-icons/tav-plus-${this.culture.toLowerCase()}.png`;
}
