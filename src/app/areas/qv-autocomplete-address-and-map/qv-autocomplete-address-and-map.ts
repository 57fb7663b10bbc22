import { Component, inject, output } from '@angular/core';
import { TranslatePipe } from '../../frame/filters/translate';
import { IMAGES_PATHS } from '../../frame/images';
import { QvAutocomplete } from '../../frame/widgets/autocomplete/autocomplete';

/**
 * A button that opens the map, for addresses that aren't suggested. It is the last row of a list of suggested
 * addresses, which then opens even if there are no suggestions.
 *
 *     <qv-autocomplete #addresses [(qvModel)]="address.text1" hideIfEmpty ...>
 *       <qv-autocomplete-address-and-map (qvOpenGoogleMap)="openMap()" />
 *     </qv-autocomplete>
 */
@Component({
  selector: 'qv-autocomplete-address-and-map',
  imports: [TranslatePipe],
  template: `
    <button type="button" (mousedown)="$event.preventDefault()" (click)="qvOpenGoogleMap.emit()">
      <img [src]="marker" alt="Google Map Marker" width="32" height="32" />
      <span>
        <b>{{ 'autocomplete_adrs_didnt_find' | translate }}</b>
        {{ 'autocomplete_adrs_choose_location' | translate }}
      </span>
    </button>
  `,
  styleUrl: './qv-autocomplete-address-and-map.scss',
})
export class QvAutocompleteAddressAndMap {
  readonly qvOpenGoogleMap = output();
  protected readonly marker = IMAGES_PATHS.GOOGLE_MAP_MARKER;

  constructor() {
    inject(QvAutocomplete).hasLastRow = true;
  }
}
