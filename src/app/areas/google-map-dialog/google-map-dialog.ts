import { Component, inject, input } from '@angular/core';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';
import { PinOnMap } from '../pin-on-map/pin-on-map';
import type { MapAddress } from '../types';

/** A dialog in which the shopper marks an address with a pin on the map. Returns the `MapAddress`. */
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
  /** The typed city or zip code. The map starts there if the shopper denies access to their position. */
  readonly defaultLocation = input<string>();
  protected addressDetail?: MapAddress;
}
