import { Injectable, inject } from '@angular/core';
import type { GeocoderResult, LatLng } from '../types';
import { GgMapMobileService } from './native-map';
import { GoogleMapService } from './web-map';

export interface PinMapOptions {
  position: LatLng;
  zoom: number;
  /** Called when the shopper has moved the pin. In the phone app, also called after `moveTo()`. */
  moved(to: LatLng): void;
  /** Called when the shopper has chosen a place that the maps service has suggested. */
  found(place: GeocoderResult): void;
}

/** A map with a single pin, with which the shopper marks an address. */
export interface PinMap {
  /** Sets the address that appears when the shopper taps the pin. */
  setPopup(address: string): void;
  /** Moves both the map and the pin. */
  moveTo(position: LatLng): void;
  /** Lets the shopper search for places with this input. The maps service adds its own list of suggestions. */
  searchWith?(input: HTMLInputElement): void;
  close(): void;
}

/**
 * The maps service. Browsers use its script. The phone app uses its native map, and looks up addresses through the back
 * end.
 */
@Injectable({
  providedIn: 'root',
  useFactory: () => inject<GMap>(globalThis.nativeShell ? GgMapMobileService : GoogleMapService),
})
export abstract class GMap {
  /** Creates a map within the element. If the map can't be loaded, the message of the error is a translation key. */
  abstract initMap(element: HTMLElement, options: PinMapOptions): Promise<PinMap>;

  /** Returns the address at a position, or the best match for a text. Rejects if there is none. */
  abstract reverseGeocode(query: { location: LatLng } | { address: string }): Promise<GeocoderResult>;

  /** Returns all places that match the text, or an empty list if there are none. */
  abstract geocoding(address: string, languageId: number): Promise<GeocoderResult[]>;
}
