import { Injectable, NgZone, inject } from '@angular/core';
import { Config } from '../../frame/config/config';
import { AddressService } from '../address-service';
import type { GeocoderResult, LatLng } from '../types';
import type { GMap, PinMap, PinMapOptions } from './g-map';
import { GOOGLE_MAP_MOBILE_EVENTS } from './native-map-events';
import { formatPopupContent } from './popup';

const { MAP_READY, MARKER_CLICK, CAMERA_TARGET_CHANGED, CAMERA_MOVE_END } = GOOGLE_MAP_MOBILE_EVENTS;

/** Maps in the phone app: the pin stays in the middle while the shopper moves the map. */
@Injectable({ providedIn: 'root' })
export class GgMapMobileService implements GMap {
  private readonly addresses = inject(AddressService);
  private readonly config = inject(Config);
  private readonly zone = inject(NgZone);

  async initMap(element: HTMLElement, { position, zoom, moved }: PinMapOptions): Promise<PinMap> {
    const plugin = globalThis.nativeShell?.maps;
    if (!plugin) throw new Error('gg_map_alert_error');
    const map = plugin.getMap(element, {
      camera: { target: position, zoom },
      controls: { myLocationButton: true, myLocation: true },
    });
    await new Promise<void>(resolve => map.on(MAP_READY, () => resolve()));
    const marker = map.addMarker({ position });
    const popup = plugin.infoWindow();
    marker.on(MARKER_CLICK, () => popup.open(marker));

    map.on(CAMERA_TARGET_CHANGED, ({ target }) => marker.setPosition(target));
    map.on(CAMERA_MOVE_END, ({ target }) => this.zone.run(() => moved(target)));
    return {
      setPopup: address => popup.setContent(formatPopupContent(address).outerHTML),
      moveTo: to => map.moveCamera({ target: to }),
      close: () => map.remove(),
    };
  }

  async reverseGeocode(query: { location: LatLng } | { address: string }): Promise<GeocoderResult> {
    const params = 'location' in query ? query.location : query;
    const languageId = this.config.language.id;
    const [result] = (await this.addresses.geocodeByGgMapApi({ ...params, languageId })).results;
    if (!result) throw new Error('No results found');
    return result;
  }

  async geocoding(address: string, languageId: number): Promise<GeocoderResult[]> {
    return (await this.addresses.geocodeByGgMapApi({ address, languageId })).results;
  }
}
