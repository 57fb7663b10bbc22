import { tryParseJson } from '../frame/json';
import type { MapAddress } from './types';

let latest: string | undefined;

/** Returns the address as text for the URL with which the phone app's map returns to a form. */
export const writePinned = (address: MapAddress): string => (latest = JSON.stringify(address));

/**
 * Returns the address in the form's URL, but only if the phone app's map has put it there. In a link, it could be the
 * address of a stranger, who would then get the shopper's next order.
 */
export const readPinned = (text?: string | null): MapAddress | null =>
  text === latest ? tryParseJson<MapAddress | null>(text, null) : null;
