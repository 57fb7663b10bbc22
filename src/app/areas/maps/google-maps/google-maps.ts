import {
  Component,
  DoCheck,
  ElementRef,
  NgZone,
  OnChanges,
  SimpleChanges,
  inject,
  input,
  viewChild,
} from '@angular/core';
import { FormsModule } from '@angular/forms';
import { quietly } from '../../../frame/quietly';
import type { LatLng } from '../../types';
import { QvGoogleMaps } from '../maps';
import type { Bounds, MapsScript, PolygonOptions, WebMap, WebPolygon } from '../maps-script';
import { QvGoogleMapsUtil } from '../maps-util';
import { DatabasePolygon, Point, googlePolygonToDatabasePolygon, findOutline, toPositions } from '../polygons';

export interface GoogleMapsOptions {
  /** Further options for the map of the maps service. */
  google?: Record<string, unknown> & { zoom?: number };
  zoom?: number;
  /** Whether the map follows later changes of `zoom`. */
  zoomListener?: boolean;
  /** A position or an address. */
  center?: LatLng | string;
  /** Whether to put a marker on the centre, if that is an address. */
  showMarker?: boolean;
  icon?: string;
  title?: string;
  /** A picture in an info window over the marker. */
  storeLogo?: string;
  /** Whether to choose the zoom and position so that all polygons are visible. */
  setBounds?: boolean;
  polygonColor?: string;
  polygonHighlightColor?: string;
  drawing?: {
    /** Adds tools to draw polygons, to add the outline of a city, and to delete polygons. */
    polygons?: {
      events?: Record<string, () => void>;
      defaultOptions?: PolygonOptions;
      globalEvents?: { complete?: (polygon: DatabasePolygon) => void };
      /** Deprecated. Use the input `model` instead. */
      value?: DatabasePolygon[];
    };
  };
  /** An input for searching places, or true to create one. Ignored without `drawing`. */
  searchBox?: HTMLInputElement | true;
}

let polygonIds = 1;

/** A map with markers, and with an editor for the outlines of areas. No screen uses this component yet. */
@Component({
  selector: 'qv-google-maps',
  imports: [FormsModule],
  templateUrl: './google-maps.html',
  styleUrl: './google-maps.scss',
})
export class GoogleMaps implements OnChanges, DoCheck {
  private readonly loader = inject(QvGoogleMaps);
  private readonly util = inject(QvGoogleMapsUtil);
  private readonly zone = inject(NgZone);
  private readonly element = viewChild.required<ElementRef<HTMLElement>>('map');
  readonly options = input<GoogleMapsOptions>({});
  /** The polygons on the map. Edits change this object. If another object is set, the map is created again. */
  readonly model = input<{ polygons?: DatabasePolygon[] }>({});
  readonly enterCityText = input('Enter city name');
  readonly enterCountryCodeText = input('Enter country code');
  readonly defaultCountryCodeText = input('');
  readonly addPolygonText = input('Add polygon');
  readonly addPolygonTitle = input('Add city polygon');

  protected city = '';
  protected countryCode?: string;
  protected message?: { text: string; isError: boolean };
  protected selected?: WebPolygon;
  private maps?: MapsScript;
  private map?: WebMap;
  private bounds?: Bounds;
  private drawn = new Map<number, WebPolygon>();
  private shownZoom?: number;
  private shownCenter?: LatLng | string;

  ngOnChanges({ model }: SimpleChanges): void {
    if (model || !this.map) void this.createMap();
  }

  ngDoCheck(): void {
    const { zoom, zoomListener, center } = this.options();
    if (!this.map) return;
    if (zoomListener && zoom !== undefined && zoom !== this.shownZoom) this.map.setZoom((this.shownZoom = zoom));
    if (center !== this.shownCenter) void this.showCenter();
  }

  protected async addCity(): Promise<void> {
    const { city, countryCode = this.defaultCountryCodeText() } = this;
    if (!city) return;
    const query = { city, countrycodes: countryCode, format: 'json', polygon_geojson: '1', limit: '3' };
    const url = `${qv.maps?.outlines}?${new URLSearchParams(query)}`;
    const places = await fetch(url).then(
      answer => answer.json(),
      () => [],
    );
    const outline = findOutline(places);
    if (!outline) return this.showMessage('Polygon not found', true);
    const isNew = outline.polygons.map(polygon => this.addIfNew(polygon)).some(Boolean);
    this.city = '';
    if (!isNew) return this.showMessage('Polygon already added', true);
    const [[lat, lng]] = outline.polygons[0];
    this.map!.setCenter({ lat, lng });
    this.showMessage(`${outline.name} added to map`, false);
  }

  protected deletePolygon(): void {
    const [id] = [...this.drawn].find(([, polygon]) => polygon === this.selected)!;
    this.selected!.setMap(null);
    this.selected = undefined;
    this.drawn.delete(id);
    const polygons = this.polygons;
    polygons.splice(
      polygons.findIndex(each => each._qvGoogleMapsId === id),
      1,
    );
  }

  private get polygons(): DatabasePolygon[] {
    return (this.model().polygons ??= []);
  }

  private async createMap(): Promise<void> {
    const maps = (this.maps = await this.loader.load());
    const { google = {}, zoom = google.zoom ?? 7, center, drawing, searchBox, setBounds } = this.options();
    const start = typeof center === 'object' ? center : { lat: 0, lng: 0 };
    const map = (this.map = new maps.Map(this.element().nativeElement, { ...google, zoom, center: start }));
    this.bounds = new maps.LatLngBounds();
    this.shownZoom = zoom;
    this.selected = undefined;
    this.drawn.clear();
    if (drawing?.polygons?.value) {
      console.warn('options.drawing.polygons.value is deprecated api, use model.polyongs instead');
      this.model().polygons = drawing.polygons.value;
    }
    if (drawing) {
      const drawingModes = drawing.polygons ? ['polygon'] : [];
      const manager = new maps.drawing.DrawingManager({
        drawingControl: true,
        drawingControlOptions: { drawingModes },
      });
      manager.setMap(map);
      manager.addListener('polygoncomplete', drawnPolygon => {
        const sketch = drawnPolygon as unknown as WebPolygon;
        sketch.setMap(null);
        const polygon = googlePolygonToDatabasePolygon(sketch);
        if (this.zone.run(() => this.addIfNew(polygon))) drawing.polygons?.globalEvents?.complete?.(polygon);
      });
    }
    if (drawing && searchBox) this.addSearch(maps, map, searchBox);
    for (const polygon of this.polygons) this.draw(polygon);
    if (setBounds && this.polygons.length) map.fitBounds(this.bounds);
    if (drawing?.polygons) map.addListener('click', () => this.select(undefined));
    void this.showCenter();
  }

  private addSearch(maps: MapsScript, map: WebMap, searchBox: HTMLInputElement | true): void {
    const field =
      searchBox === true
        ? Object.assign(document.createElement('input'), { className: 'search-box', placeholder: 'Search' })
        : searchBox;
    map.controls[maps.ControlPosition.TOP_LEFT].push(field);
    const search = new maps.places.SearchBox(field);
    map.addListener('bounds_changed', () => search.setBounds(map.getBounds()));
    search.addListener('places_changed', () => {
      const places = search.getPlaces() ?? [];
      const bounds = new maps.LatLngBounds();
      for (const { geometry } of places) {
        if (geometry.viewport) bounds.union(geometry.viewport);
        else bounds.extend(geometry.location);
      }
      if (places.length) map.fitBounds(bounds);
    });
  }

  /** Adds the polygon unless the map has it already. Returns whether it was added. */
  private addIfNew(polygon: DatabasePolygon | Point[]): boolean {
    if (JSON.stringify(this.polygons).includes(JSON.stringify(polygon))) return false;
    this.draw(polygon);
    this.polygons.push(polygon);
    return true;
  }

  private draw(polygon: DatabasePolygon): void {
    const { polygons } = this.options().drawing ?? {};
    const paths = toPositions(polygon);
    for (const position of paths) this.bounds!.extend(position);
    const drawn = new this.maps!.Polygon({ paths, ...this.polygonStyle(), ...polygons?.defaultOptions });
    for (const [event, handler] of Object.entries(polygons?.events ?? {})) drawn.addListener(event, handler);
    if (polygons) drawn.addListener('click', () => this.select(drawn));
    drawn.setMap(this.map!);
    polygon._qvGoogleMapsId = polygonIds++;
    this.drawn.set(polygon._qvGoogleMapsId, drawn);
  }

  private polygonStyle(isSelected = false): PolygonOptions {
    const { polygonColor = '#000000', polygonHighlightColor = '#FF0000' } = this.options();
    const color = isSelected ? polygonHighlightColor : polygonColor;
    return { strokeColor: color, fillColor: color, strokeOpacity: 0.8, strokeWeight: 1, fillOpacity: 0.35 };
  }

  private select(polygon: WebPolygon | undefined): void {
    this.zone.run(() => {
      this.selected?.setOptions(this.polygonStyle());
      polygon?.setOptions(this.polygonStyle(true));
      this.selected = polygon;
    });
  }

  private async showCenter(): Promise<void> {
    const { center, showMarker, icon, title = '', storeLogo, setBounds } = this.options();
    this.shownCenter = center;
    if (!center) return;
    const position = typeof center === 'string' ? await quietly(this.util.positionByAddress(center)) : center;
    if (center !== this.shownCenter) return;
    if (!position) return console.warn(`Could not get lat lng for '${center}'`);
    const { map, maps } = this;
    if (typeof center === 'string' && showMarker) {
      const marker = new maps!.Marker({ map, position, title, icon });
      const logo = storeLogo && Object.assign(new Image(), { src: storeLogo, alt: title, className: 'info-logo' });
      if (logo) new maps!.InfoWindow({ content: logo }).open(map!, marker);
    }
    if (!setBounds || !this.polygons.length) map!.setCenter(position);
  }

  private showMessage(text: string, isError: boolean): void {
    const message = (this.message = { text, isError });
    setTimeout(() => {
      if (this.message === message) this.message = undefined;
    }, 5000);
  }
}
