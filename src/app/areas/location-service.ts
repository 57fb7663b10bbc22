import { Injectable, NgZone, inject } from '@angular/core';
import { ChosenArea } from './chosen-area';
import { Config } from '../frame/config/config';
import { quietly } from '../frame/quietly';
import { GMap } from './maps/g-map';
import type { LatLng } from './types';

/** Where the shopper and the branch are. */
@Injectable({ providedIn: 'root' })
export class LocationService {
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly gMap = inject(GMap);
  private readonly zone = inject(NgZone);

  /** Nothing when the shopper doesn't want to tell; rejects with the key of a text when the device can't. */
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

  /** Nothing when the branch says neither its position nor a city that is found. */
  async getBranchLocation(): Promise<LatLng | undefined> {
    const { lat, lon, city } = this.chosen.branch ?? {};
    if (lat && lon) return { lat: Number(lat), lng: Number(lon) };
    return city ? (await this.gMap.geocoding(city, this.config.language.id))[0]?.geometry.location : undefined;
  }

  /** Where a map starts: at the shopper, else at the typed place, else at the branch. */
  async getStartLocation(typedPlace?: string): Promise<LatLng | undefined> {
    const user = await this.getUserLocation();
    if (user) return user;
    const typed = typedPlace && (await quietly(this.gMap.reverseGeocode({ address: typedPlace })));
    return typed ? typed.geometry.location : quietly(this.getBranchLocation());
  }
}
