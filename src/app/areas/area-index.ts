import type { Area, RetailerSettings } from '../frame/config/types';
import { RETAILER_STATUSES } from '../frame/enums';
import { DELIVERY_TYPES } from './enums';
import type { IndexedArea } from './types';
import { isOpen, isServable, visibleBranches } from './usable-areas';

const { DISABLED, IN_MAINTENANCE, LP_ONLY } = RETAILER_STATUSES;
const CLOSED: readonly unknown[] = [DISABLED, IN_MAINTENANCE, LP_ONLY];

export interface AreaIndex {
  all: IndexedArea[];
  pickup: IndexedArea[];
  byId: Map<number, IndexedArea>;
  /** The keys are names in lower case. `name` is spelled as in the first area that has the name. */
  byName: Map<string, { name: string; areas: IndexedArea[] }>;
}

/** Indexes all areas that the shopper can choose, by their ids and names. */
export function indexAreas(
  retailers: RetailerSettings[],
  organizationBranches: number[] | null,
  preferredRetailerId?: number,
): AreaIndex {
  const index: AreaIndex = { all: [], pickup: [], byId: new Map(), byName: new Map() };
  // Leaves out closed shops. The site would open in the closed shop from then on, with no way back to the others.
  for (const retailer of retailers.filter(({ status }) => !CLOSED.includes(status))) {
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
