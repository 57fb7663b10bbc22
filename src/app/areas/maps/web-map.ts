import { Injectable, NgZone, inject } from '@angular/core';
import { normalizeFields } from '../../frame/api/answer-form';
import type { GeocoderResult, LatLng } from '../types';
import type { GMap, PinMap, PinMapOptions } from './g-map';
import { QvGoogleMaps } from './maps';
import type { GeocodeQuery, Position, WebPlace } from './maps-script';
import { formatPopupContent } from './popup';

/** Maps in a browser. */
@Injectable({ providedIn: 'root' })
export class GoogleMapService implements GMap {
  private readonly maps = inject(QvGoogleMaps);
  private readonly zone = inject(NgZone);

  async initMap(element: HTMLElement, { position, zoom, moved, found }: PinMapOptions): Promise<PinMap> {
    const { Map, Marker, InfoWindow, LatLngBounds, places } = await this.maps.load().catch(cause => {
      throw new Error('gg_map_alert_error', { cause });
    });
    const map = new Map(element, { center: position, zoom });
    const marker = new Marker({ map, position, draggable: true });
    const popup = new InfoWindow();
    marker.addListener('click', () => popup.open(map, marker));

    const reportMove = (at: Position) => this.zone.run(() => moved(toLatLng(at)));
    marker.addListener('dragend', () => reportMove(marker.getPosition()));
    map.addListener('click', ({ latLng }) => {
      marker.setPosition(latLng);
      reportMove(latLng);
    });

    return {
      setPopup: address => popup.setContent(formatPopupContent(address)),
      moveTo(to) {
        map.setCenter(to);
        marker.setPosition(to);
      },
      searchWith: input => {
        const { lat, lng } = position;
        const bounds = new LatLngBounds({ lat: lat - 0.1, lng: lng - 0.1 }, { lat: lat + 0.1, lng: lng + 0.1 });
        const fields = ['formatted_address', 'geometry', 'address_components', 'place_id'];
        const search = new places.Autocomplete(input, { bounds, fields });
        map.addListener('bounds_changed', () => search.setBounds(map.getBounds()));
        search.addListener('place_changed', () => {
          const place = search.getPlace();
          marker.setVisible(!!place.geometry);
          if (!place.geometry) return;
          const { viewport, location } = place.geometry;
          if (viewport) {
            map.fitBounds(viewport);
          } else {
            map.setCenter(location);
            map.setZoom(zoom);
          }
          marker.setPosition(location);
          this.zone.run(() => found(toResult(place as WebPlace)));
        });
      },
      close: () => element.replaceChildren(),
    };
  }

  async reverseGeocode(query: GeocodeQuery): Promise<GeocoderResult> {
    const [result] = await this.geocode(query);
    if (!result) throw new Error('No results found');
    return result;
  }

  geocoding(address: string): Promise<GeocoderResult[]> {
    return this.geocode({ address });
  }

  private async geocode(query: GeocodeQuery): Promise<GeocoderResult[]> {
    const { Geocoder } = await this.maps.load();
    return new Promise((resolve, reject) => {
      new Geocoder().geocode(query, (results, status) => {
        if (status === 'OK' || status === 'ZERO_RESULTS') resolve((results ?? []).map(toResult));
        else reject(new Error('Geocoder failed due to: ' + status));
      });
    });
  }
}

const toLatLng = (position: Position): LatLng => ({ lat: position.lat(), lng: position.lng() });

const toResult = ({ geometry, ...place }: WebPlace): GeocoderResult =>
  normalizeFields({ ...place, geometry: { location: toLatLng(geometry.location) } });
