import { Injectable, inject } from '@angular/core';
import type { Branch } from '../frame/config/types';
import { DialogAvailability } from '../frame/dialogs/dialog-availability';
import { quietly } from '../frame/quietly';
import { LocationService } from './location-service';
import { QvGoogleMaps } from './maps/maps';
import { QvGoogleMapsUtil } from './maps/maps-util';
import type { MapsScript, Route } from './maps/maps-script';
import type { LatLng } from './types';
import { wait } from '../frame/wait';

declare module '../frame/config/types' {
  interface Branch {
    /** The driving distance, such as "3.4", "km" and 3400 metres. */
    distanceNum?: string;
    distanceText?: string;
    distanceValue?: number;
  }
}

export const branchAddress = ({ location, city }: Branch): string => [location, city].filter(Boolean).join(', ');

/** Measures the driving distance from the shopper to each branch. */
@Injectable({ providedIn: 'root' })
export class BranchDistance {
  private readonly dialogAvailability = inject(DialogAvailability);
  private readonly locations = inject(LocationService);
  private readonly maps = inject(QvGoogleMaps);
  private readonly mapsUtil = inject(QvGoogleMapsUtil);
  /** For each branch, the position of the shopper when the distance was measured. */
  private readonly computedFor = new WeakMap<Branch, string>();
  private running: Promise<void> = Promise.resolve();

  /** Asks for the shopper's position, then sets the distance fields of one branch after another. */
  async calcBranchesDistance(branches: Branch[]): Promise<void> {
    await this.dialogAvailability.requestDialog('LOCATION');
    const position = await quietly(this.locations.getUserLocation());
    if (!position) return;
    // Requests one route at a time, to stay under the route service's limit.
    this.running = this.running.then(() => this.setDistances(branches, position)).catch(error => console.error(error));
    return this.running;
  }

  /** Returns the branch's coordinates, or else those of its address. Returns undefined if neither is known. */
  async getBranchLocation(branch: Branch): Promise<LatLng | undefined> {
    const { lat, lon } = branch;
    if (lat && lon) return { lat: Number(lat), lng: Number(lon) };
    const address = branchAddress(branch);
    return address ? quietly(this.mapsUtil.positionByAddress(address)) : undefined;
  }

  private async setDistances(branches: Branch[], position: LatLng): Promise<void> {
    const key = JSON.stringify(position);
    const maps = await this.maps.load();
    const unknown = branches.filter(each => this.computedFor.get(each) !== key);
    // Start with the nearest branches, so that their distances appear first.
    for (const branch of unknown.sort((a, b) => roughDistance(a, position) - roughDistance(b, position))) {
      const destination = await this.getBranchLocation(branch);
      const route = destination && (await this.route(maps, position, destination));
      const distance = route?.routes[0]?.legs[0]?.distance;
      if (!distance) continue;
      this.computedFor.set(branch, key);
      [branch.distanceNum, branch.distanceText] = distance.text.split(/\s/);
      branch.distanceValue = distance.value;
    }
  }

  private async route(maps: MapsScript, origin: LatLng, destination: LatLng): Promise<Route | null> {
    const query = { origin, destination, travelMode: 'DRIVING' } as const;
    for (let tries = 0; tries < 10; tries++) {
      const [route, status] = await new Promise<[Route | null, string]>(resolve =>
        new maps.DirectionsService().route(query, (...answer) => resolve(answer)),
      );
      if (status !== 'OVER_QUERY_LIMIT') return status === 'OK' ? route : null;
      await wait(600);
    }
    return null;
  }
}

/** A rough distance in degrees, only for sorting. Branches without coordinates come last. */
function roughDistance({ lat, lon }: Branch, from: LatLng): number {
  if (!lat || !lon) return Number.MAX_VALUE;
  const narrower = Math.cos((from.lat * Math.PI) / 180);
  return Math.hypot(Number(lat) - from.lat, (Number(lon) - from.lng) * narrower);
}
