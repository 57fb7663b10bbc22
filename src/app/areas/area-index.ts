import type { Area, Branch, RetailerSettings } from '../frame/config/types';
import { DELIVERY_TYPES, DeliveryType } from './enums';
import type { IndexedArea } from './types';

const SERVABLE: readonly DeliveryType[] = [
  DELIVERY_TYPES.DELIVERY,
  DELIVERY_TYPES.EXPRESS_DELIVERY,
  DELIVERY_TYPES.PICKUP,
];

/** Areas of the other types can't be chosen. */
export const isServable = ({ deliveryTypeId }: Area): boolean => SERVABLE.includes(deliveryTypeId);

export const isOpen = ({ isDisabled, isOnline }: Branch): boolean => !isDisabled && !!isOnline;

/** The branches that the shopper may use: those of the organisation, else all that aren't institutional. */
export const visibleBranches = ({ branches }: RetailerSettings, organizationBranches: number[] | null): Branch[] =>
  branches.filter(({ id, isInstitutional }) =>
    organizationBranches ? organizationBranches.includes(id) : !isInstitutional,
  );

export interface AreaIndex {
  all: IndexedArea[];
  pickup: IndexedArea[];
  byId: Map<number, IndexedArea>;
  /** By lower-case name; `name` is as first written. */
  byName: Map<string, { name: string; areas: IndexedArea[] }>;
}

/** Finds every area that can be chosen by its id and by its names. */
export function indexAreas(
  retailers: RetailerSettings[],
  organizationBranches: number[] | null,
  preferredRetailerId?: number,
): AreaIndex {
  const index: AreaIndex = { all: [], pickup: [], byId: new Map(), byName: new Map() };
  for (const retailer of retailers) {
    for (const original of visibleBranches(retailer, organizationBranches).filter(isOpen)) {
      const areas = (original.areas ?? []).filter(isServable);
      const isPickup = (area: Area) => area.deliveryTypeId === DELIVERY_TYPES.PICKUP;
      const branch = { ...original, pickupAreasCount: areas.filter(isPickup).length };
      for (const each of areas) {
        const area = { ...each, branch, retailer, preferredRetailerSort: +(retailer.id === preferredRetailerId) };
        index.all.push(area);
        index.byId.set(area.id, area);
        if (isPickup(area)) index.pickup.push(area);
        addNames(index, area);
      }
    }
  }
  return index;
}

function addNames({ byName }: AreaIndex, area: IndexedArea): void {
  for (const name of area.names?.length ? area.names.map(each => each.name) : [area.name]) {
    if (!name) continue;
    const key = name.toLowerCase();
    const entry = byName.get(key) ?? { name, areas: [] };
    byName.set(key, entry);
    if (entry.areas.at(-1) !== area) entry.areas.push(area);
  }
}
