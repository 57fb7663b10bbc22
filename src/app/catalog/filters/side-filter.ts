import type { Names } from '../../frame/filters/name';
import type { SearchParams } from '../lists/search-params';

/** A value that a list can be filtered by. */
export interface FilterItem {
  value: number;
  /** A word that replaces the number in the URL. */
  word?: string;
  names: Names;
  /**
   * Only needed if `names` contains an object for each language, and not a text. Says which field of that object is the
   * text, such as "displayName".
   */
  field?: string;
  /** For each language, an object with an `iconResourceUrl`. */
  icons?: Names;
  /** How many products, specials or coupons have this value. */
  count?: number;
}

/**
 * A group of values that a list can be filtered by, and the shopper's selection. Each screen creates its own groups.
 */
export interface SideFilter {
  /** The group's key in the URL. */
  name: string;
  title: () => string;
  /** Empty until the values are loaded. */
  items: FilterItem[];
  /** Whether the values are shown in the order of `items`, and not sorted by name. */
  isInOrder?: boolean;
  selected: number[];
  /** Adds the selected values to the conditions of a request. */
  parse: (params: SearchParams) => void;
  /** Whether the group is shown even if it has only one value. */
  notInclusive?: boolean;
  /** Whether the tags that filter the whole shop are selected here, too: at first, and again whenever they change. */
  readonly isPermanent?: boolean;
  /** Returns whether the shopper can't deselect this value at the moment. */
  isLocked?: (value: number) => boolean;
  /**
   * The screen sets this function to reload its list. It is called if the selection changes without a tap in the tool
   * bar, for example because a selected value is no longer available.
   */
  changed?: () => unknown;
}
