import type { Area, Branch, RetailerSettings } from '../frame/config/types';
import { CHOOSE_AREA_EVENT, CHOOSE_AREA_MODE, ChooseAreaEvent, ChooseAreaMode, DELIVERY_TYPES } from './enums';
import { isOpen, isServable } from './usable-areas';

/** The area that the device has stored, and the branch in the URL, when the app starts. */
export interface StoredArea {
  branchId: number;
  branchAreaId: number | null;
  branchAreaText: string | null;
  /** The id of the branch in the URL. */
  queryBranchId?: number;
  isPrerender: boolean;
}

export interface StartArea {
  isQueryBranch: boolean;
  /** Whether the URL contains a branch in which the stored area can't be used. */
  isQueryArea: boolean;
  /** Undefined if the shopper must choose a branch. */
  branch?: Branch;
  branchAreaId?: number;
  branchAreaText?: string;
}

interface Circumstances {
  retailer: RetailerSettings;
  /** The retailer's branches that the shopper may use. */
  visible: Branch[];
  event: ChooseAreaEvent;
  mode: ChooseAreaMode;
}

/** Chooses the branch and area to start with, from the URL, the stored values, or else the retailer's defaults. */
export function chooseStartArea(stored: StoredArea, circumstances: Circumstances): StartArea {
  const branch = chooseStartBranch(stored, circumstances);
  const isQueryBranch = stored.queryBranchId !== undefined;
  if (!branch) return { isQueryBranch, isQueryArea: false };

  const { retailer, event, mode } = circumstances;
  const areas = branch.areas ?? [];
  const isSelectable = (area: Area) =>
    isServable(area) &&
    (event === CHOOSE_AREA_EVENT.NONE ||
      area.deliveryTypeId === DELIVERY_TYPES.PICKUP ||
      mode !== CHOOSE_AREA_MODE.TYPE_AREA ||
      !!area.names?.length ||
      !!area.name);
  const names = (area: Area) => (mode === CHOOSE_AREA_MODE.TYPE_AREA ? (area.names ?? []).map(({ name }) => name) : []);

  let text = stored.branchAreaText || undefined;
  let area = areas.find(each => each.id === stored.branchAreaId && isSelectable(each));
  if (!area) text = undefined;
  else if (!names(area).includes(text!)) text = names(area)[0] ?? area.name;

  const isQueryArea = isQueryBranch && !(area && text);
  if (isQueryArea) {
    area = areas.find(isSelectable);
    text = area && (names(area)[0] ?? area.name);
  }
  if (!area && (stored.isPrerender || event === CHOOSE_AREA_EVENT.NONE)) {
    area = chooseDefaultArea(areas.filter(isServable), stored, retailer);
    text = area?.name;
  }
  return { isQueryBranch, isQueryArea, branch, branchAreaId: area?.id, branchAreaText: text };
}

function chooseStartBranch(stored: StoredArea, { retailer, visible, event }: Circumstances): Branch | undefined {
  const open = visible.filter(isOpen);
  // An old link may contain a branch that is closed or no longer exists.
  const named = open.find(({ id }) => id === stored.queryBranchId);
  const wanted = named ?? open.find(({ id }) => id === stored.branchId);
  if (wanted) return wanted;
  const candidates = open.filter(({ areas }) => areas?.some(isServable));
  if (!candidates.length) return visible[0] ?? retailer.branches[0];
  if (candidates.length > 1 && !stored.isPrerender && event !== CHOOSE_AREA_EVENT.CART_ACTIVITY) return undefined;
  return candidates.findLast(({ isDefault }) => isDefault) ?? candidates[0];
}

function chooseDefaultArea(areas: Area[], stored: StoredArea, { settings }: RetailerSettings): Area | undefined {
  const chosen = areas.find(({ isDefault }) => isDefault);
  if (chosen) return chosen;
  const delivery = areas.find(({ deliveryTypeId }) => deliveryTypeId === DELIVERY_TYPES.DELIVERY);
  if (settings.deliveryMethodDefault !== 1) return delivery;
  return stored.branchAreaId && stored.branchAreaText ? (delivery ?? areas[0]) : areas[0];
}
