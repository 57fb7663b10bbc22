import { Injectable, NgZone, inject } from '@angular/core';
import { ChosenArea } from './chosen-area';
import { Config } from '../frame/config/config';
import { quietly } from '../frame/quietly';
import { wait } from '../frame/wait';
import { GMap } from './maps/g-map';
import type { LatLng } from './types';

/** How long a map waits for the shopper's position, in milliseconds. */
const START_WITHOUT = 20_000;

@Injectable({ providedIn: 'root' })
export class LocationService {
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly gMap = inject(GMap);
  private readonly zone = inject(NgZone);

  /**
   * Returns the shopper's position, or undefined if they deny access. If the device can't locate them, rejects with an
   * error whose message is a translation key.
   */
  getUserLocation(): Promise<LatLng | undefined> {
    return new Promise((resolve, reject) => {
      if (!navigator.geolocation) return reject(new Error('gg_map_alert_unsupport'));
      navigator.geolocation.getCurrentPosition(
        ({ coords }) => this.zone.run(() => resolve({ lat: coords.latitude, lng: coords.longitude })),
        ({ code, PERMISSION_DENIED }) =>
          this.zone.run(() =>
            code === PERMISSION_DENIED ? resolve(undefined) : reject(new Error('gg_map_alert_error')),
          ),
        { timeout: 15_000 },
      );
    });
  }

  /** Returns the branch's coordinates, or else those of its city. Returns undefined if neither is known. */
  async getBranchLocation(): Promise<LatLng | undefined> {
    const { lat, lon, city } = this.chosen.branch ?? {};
    if (lat && lon) return { lat: Number(lat), lng: Number(lon) };
    return city ? (await this.gMap.geocoding(city, this.config.language.id))[0]?.geometry.location : undefined;
  }

  /**
   * Returns the position at which a map starts: the shopper's, or if they deny access, the typed place's or the
   * branch's. Rejects if the device can't locate the shopper.
   */
  async getStartLocation(typedPlace?: string): Promise<LatLng | undefined> {
    // Firefox reports nothing if the shopper closes its question without an answer.
    const user = await Promise.race([this.getUserLocation(), wait(START_WITHOUT)]);
    if (user) return user;
    const typed = typedPlace && (await quietly(this.gMap.reverseGeocode({ address: typedPlace })));
    return typed ? typed.geometry.location : quietly(this.getBranchLocation());
  }
}
