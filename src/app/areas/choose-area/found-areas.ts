import { isSlotUnderWay } from '../current-slot';
import { DELIVERY_TYPES } from '../enums';
import type { IndexedArea } from '../types';

type ByBranch = ReadonlyMap<number, IndexedArea>;

export interface FoundAreas {
  /** The first found area of each branch. */
  areas: IndexedArea[];
  scheduled: ByBranch;
  /** Only contains branches where express delivery is available now. */
  express: ByBranch;
}

export function pickFirstPerBranch(found: IndexedArea[], now = Date.now()): FoundAreas {
  const firsts = (areas: IndexedArea[]) => new Map(areas.toReversed().map(area => [area.branch.id, area]));
  const ofType = (type: number) => found.filter(({ deliveryTypeId }) => deliveryTypeId === type);
  return {
    areas: [...firsts(found).values()].sort((a, b) => a.branch.id - b.branch.id),
    scheduled: firsts(ofType(DELIVERY_TYPES.DELIVERY)),
    express: firsts(ofType(DELIVERY_TYPES.EXPRESS_DELIVERY).filter(area => isExpressAvailable(area, now))),
  };
}

const isExpressAvailable = ({ times = [] }: IndexedArea, now: number) =>
  times.some(slot => isSlotUnderWay(slot, now)) && !times.some(({ isFull }) => isFull);
