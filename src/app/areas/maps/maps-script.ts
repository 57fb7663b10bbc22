import type { AddressComponent, LatLng } from '../types';

/** The parts of the maps service's script that the app uses. The script adds them to the global `google`. */
export interface MapsScript {
  Map: new (element: HTMLElement, options: MapOptions) => WebMap;
  Marker: new (options: MarkerOptions) => WebMarker;
  InfoWindow: new (options?: { content?: string | HTMLElement }) => WebInfoWindow;
  Geocoder: new () => {
    geocode(query: GeocodeQuery, done: (results: WebPlace[] | null, status: string) => void): void;
  };
  DirectionsService: new () => {
    route(
      query: { origin: LatLng; destination: LatLng; travelMode: 'DRIVING' },
      done: (route: Route | null, status: string) => void,
    ): void;
  };
  LatLng: new (lat: number, lng: number) => Position;
  LatLngBounds: new (southWest?: LatLng, northEast?: LatLng) => Bounds;
  Polygon: new (options: { paths: LatLng[] } & PolygonOptions) => WebPolygon;
  places: {
    Autocomplete: new (
      input: HTMLInputElement,
      options: { bounds: Bounds; strictBounds?: boolean; fields: string[] },
    ) => Autocomplete;
    SearchBox: new (input: HTMLInputElement) => Listening & {
      setBounds(bounds?: Bounds): void;
      getPlaces(): WebPlace[] | undefined;
    };
  };
  drawing: {
    DrawingManager: new (options: {
      drawingControl: boolean;
      drawingControlOptions: { drawingModes: string[] };
      polygonOptions?: PolygonOptions;
    }) => Listening & { setMap(map: WebMap | null): void };
  };
  ControlPosition: Record<'TOP_LEFT' | 'TOP_CENTER' | 'LEFT_CENTER', number>;
}

/** A position as the script returns it, with methods instead of fields. */
export interface Position {
  lat(): number;
  lng(): number;
}

export interface Listening {
  addListener(name: string, handler: (event: { latLng: Position }) => void): { remove(): void };
}

export interface MapOptions {
  center?: LatLng;
  zoom?: number;
  [option: string]: unknown;
}

export interface WebMap extends Listening {
  setCenter(position: LatLng | Position): void;
  setZoom(zoom: number): void;
  getBounds(): Bounds | undefined;
  fitBounds(bounds: Bounds): void;
  controls: { push(element: HTMLElement): void }[];
}

export interface MarkerOptions {
  map?: WebMap;
  position: LatLng;
  draggable?: boolean;
  icon?: string;
  title?: string;
}

export interface WebMarker extends Listening {
  getPosition(): Position;
  setPosition(position: LatLng | Position): void;
  setVisible(visible: boolean): void;
}

export interface WebInfoWindow {
  setContent(content: string | HTMLElement): void;
  open(map: WebMap, anchor: WebMarker): void;
}

export interface Bounds {
  extend(position: LatLng | Position): Bounds;
  union(other: Bounds): Bounds;
}

export interface PolygonOptions {
  strokeColor?: string;
  strokeOpacity?: number;
  strokeWeight?: number;
  fillColor?: string;
  fillOpacity?: number;
}

export interface WebPolygon extends Listening {
  getPath(): { forEach(each: (position: Position) => void): void };
  setMap(map: WebMap | null): void;
  setOptions(options: PolygonOptions): void;
}

export interface Autocomplete extends Listening {
  getPlace(): Partial<WebPlace>;
  setBounds(bounds?: Bounds): void;
}

export type GeocodeQuery = { location: LatLng } | { placeId: string } | { address: string };

/** A place that the geocoder or a search has found. */
export interface WebPlace {
  formatted_address: string;
  place_id: string;
  address_components: AddressComponent[];
  geometry: { location: Position; viewport?: Bounds };
}

export interface Route {
  routes: { legs: { distance?: { text: string; value: number } }[] }[];
}

declare global {
  var google: { maps: MapsScript } | undefined;
}
