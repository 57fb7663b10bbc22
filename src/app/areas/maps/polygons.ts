import type { LatLng } from '../types';
import type { WebPolygon } from './maps-script';

// These functions are for the map in `google-maps/`, which no screen uses yet.

/** A point as the back end stores it: latitude, longitude. */
export type Point = [lat: number, lng: number];

/** An area's outline as the back end stores it. `_qvGoogleMapsId` is set when the outline is drawn on a map. */
export type DatabasePolygon = Point[] & { _qvGoogleMapsId?: number };

export const toPositions = (polygon: Point[] | { data: Point[] }): LatLng[] =>
  ('data' in polygon ? polygon.data : polygon).map(([lat, lng]) => ({ lat, lng }));

export function googlePolygonToDatabasePolygon(polygon: WebPolygon): DatabasePolygon {
  const points: DatabasePolygon = [];
  polygon.getPath().forEach(position => points.push([position.lat(), position.lng()]));
  return points;
}

interface Outline {
  display_name: string;
  geojson?: { type: string; coordinates: unknown };
}

/** Returns the first place that has an outline, with the outer rings of the outline. */
export function findOutline(places: Outline[]): { name: string; polygons: Point[][] } | undefined {
  for (const { display_name: name, geojson } of places) {
    const polygons =
      geojson?.type === 'MultiPolygon'
        ? (geojson.coordinates as Point[][][])
        : geojson?.type === 'Polygon'
          ? [geojson.coordinates as Point[][]]
          : undefined;
    // In GeoJSON, the longitude comes first.
    if (polygons) return { name, polygons: polygons.map(([ring]) => ring.map(([lng, lat]): Point => [lat, lng])) };
  }
  return undefined;
}
