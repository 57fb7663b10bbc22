import { Component, inject, input } from '@angular/core';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';
import { addressComponentsToQvAddress } from '../address-parts';
import type { GeocoderResult, LatLng } from '../types';

/** The result of the dialog. */
export interface PickedAddress {
  address: { city?: string; text1: string; zipCode?: string; externalPlaceId: string } & LatLng;
  geoCoordinates: LatLng;
  externalPlaceId: string;
}

/** A dialog that asks the shopper which of several matching places they mean. */
@Component({
  selector: 'qv-checkout-pick-specific-area',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="'Did you mean?' | translate">
      @for (area of areas(); track area.place_id) {
        <label class="check">
          <input type="radio" name="area" (change)="choose(area)" />
          <bdi>{{ area.formatted_address }}</bdi>
        </label>
      }
    </qv-dialog>
  `,
})
export class ChooseFromNumberOfAreas {
  private readonly dialog = inject(OpenDialog);
  readonly areas = input<GeocoderResult[]>([]);

  protected choose({ address_components, geometry, place_id: externalPlaceId }: GeocoderResult): void {
    const components = address_components.filter(({ types }) => !types.includes('premise'));
    const { lat, lng } = geometry.location;
    const address = { ...addressComponentsToQvAddress(components), lat, lng, externalPlaceId };
    this.dialog.hide({ address, geoCoordinates: { lat, lng }, externalPlaceId } satisfies PickedAddress);
  }
}
