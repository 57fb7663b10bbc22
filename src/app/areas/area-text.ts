import type { Area, Branch } from '../frame/config/types';
import { normalizeText } from '../frame/typed';
import { DELIVERY_TYPES } from './enums';
import type { IndexedArea } from './types';

/**
 * Removes case, accents, spaces and punctuation, because shoppers may type "saint etienne" for "Saint-Étienne",
 * "SW1A1AA" for "SW1A 1AA", or "Ra’anana" with another apostrophe.
 */
export const simplify = (name: string): string =>
  normalizeText(name)
    .normalize('NFD')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '');

const isPickup = (area: Area) => area.deliveryTypeId === DELIVERY_TYPES.PICKUP;

/**
 * Returns the branch's name and address. If the area is one of the branch's several pickup points, the area's name
 * replaces the address.
 */
export function getAreaAddressText(
  area: Area & { branch?: Branch },
  showBranchName = true,
  branch = area.branch,
): string {
  if (!branch) return '';
  branch.pickupAreasCount ??= (branch.areas ?? []).filter(isPickup).length;
  const { location = '', city = '' } = branch;
  const address = location.includes(city) ? location : [location, city].filter(Boolean).join(', ');
  const place = isPickup(area) && branch.pickupAreasCount > 1 ? area.name : address;
  return [showBranchName && branch.name, place].filter(Boolean).join(' - ');
}

export function isAreaMatchTerm(area: IndexedArea, term?: string): boolean {
  const texts = [area.name, getAreaAddressText(area), area.branch.name];
  return !term || texts.some(text => text && simplify(text).includes(simplify(term)));
}
