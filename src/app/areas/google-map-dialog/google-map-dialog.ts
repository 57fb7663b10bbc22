import { Component, inject, input } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';
import { PinOnMap } from '../pin-on-map/pin-on-map';
import type { MapAddress } from '../types';

/** Lets the shopper put a pin on an address; closes with its `MapAddress`, or with nothing. */
@Component({
  selector: 'google-map-dialog',
  imports: [PinOnMap, QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="'gg_map_dialog_title' | translate" [close]="close">
      <pin-on-map [defaultLocation]="defaultLocation()" (placed)="addressDetail = $event" (lost)="close()" />
      <button type="button" class="button" actions [disabled]="!addressDetail" (click)="mDesign.hide(addressDetail)">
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
  protected readonly mDesign = inject(MDesign);
  /** The city or zip code typed so far: where to start when the device doesn't tell its position. */
  readonly defaultLocation = input<string>();
  protected addressDetail?: MapAddress;
  protected readonly close = () => this.mDesign.hide();
}
