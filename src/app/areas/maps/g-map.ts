import { Injectable, inject } from '@angular/core';
import type { GeocoderResult, LatLng } from '../types';
import { GgMapMobileService } from './native-map';
import { GoogleMapService } from './web-map';

export interface PinMapOptions {
  position: LatLng;
  zoom: number;
  /** The shopper put the pin there. */
  moved(to: LatLng): void;
  /** The shopper chose what the maps service proposed. */
  found(place: GeocoderResult): void;
}

/** A map with one pin, which the shopper puts on an address. */
export interface PinMap {
  /** What a tap on the pin shows. */
  setPopup(address: string): void;
  /** Moves the map, and the pin with it. */
  moveTo(position: LatLng): void;
  /** Lets the shopper search in that input, where the maps service brings its own proposals. */
  searchWith?(input: HTMLInputElement): void;
  close(): void;
}

/** The maps service, as a browser or as the phone app reaches it. */
@Injectable({
  providedIn: 'root',
  useFactory: () => inject<GMap>(globalThis.nativeShell ? GgMapMobileService : GoogleMapService),
})
export abstract class GMap {
  /** Rejects with the key of a text. */
  abstract initMap(element: HTMLElement, options: PinMapOptions): Promise<PinMap>;

  /** The address at a position, or the best match of a text; rejects when there is none. */
  abstract reverseGeocode(query: { location: LatLng } | { address: string }): Promise<GeocoderResult>;

  /** All that match a text; none is no failure. */
  abstract geocoding(address: string, languageId: number): Promise<GeocoderResult[]>;
}
