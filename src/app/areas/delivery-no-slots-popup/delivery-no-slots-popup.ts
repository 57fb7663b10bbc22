import { Component, inject, input } from '@angular/core';
import { Config } from '../../frame/config/config';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../frame/filters/filters';

/** A dialog with the retailer's own text for the case that no delivery slot is free. */
@Component({
  selector: 'qv-delivery-no-slots-popup',
  imports: [FILTERS, QvDialog],
  templateUrl: './delivery-no-slots-popup.html',
  styleUrl: './delivery-no-slots-popup.scss',
})
export class DeliveryNoSlotsPopup {
  protected readonly dialog = inject(OpenDialog);
  protected readonly retailer = inject(Config).retailer;
  readonly title = input<string>();
  readonly text = input<string>();
}
