import { Component, inject, input } from '@angular/core';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';
import { PinOnMap } from '../pin-on-map/pin-on-map';
import type { MapAddress } from '../types';

/** Lets the shopper put a pin on an address; closes with its `MapAddress`, or with nothing. */
@Component({
  selector: 'google-map-dialog',
  imports: [PinOnMap, QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="'gg_map_dialog_title' | translate">
      <pin-on-map [defaultLocation]="defaultLocation()" (placed)="addressDetail = $event" (lost)="dialog.cancel()" />
      <button type="button" class="button" actions [disabled]="!addressDetail" (click)="dialog.hide(addressDetail)">
        {{ 'Save' | translate }}
      </button>
    </qv-dialog>
  `,
  styles: `
    pin-on-map {
      height: calc(80dvh - 140px);

      @media (width >= 600px) {
        width: 512px;
      }
    }
  `,
})
export class GoogleMapDialogCtrl {
  protected readonly dialog = inject(OpenDialog);
  /** The city or zip code typed so far: where to start when the device doesn't tell its position. */
  readonly defaultLocation = input<string>();
  protected addressDetail?: MapAddress;
}
