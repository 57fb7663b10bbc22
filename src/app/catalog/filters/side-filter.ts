import type { Names } from '../../frame/filters/name';
import type { SearchParams } from '../lists/search-params';

/** A value that a list can be filtered by. */
export interface FilterItem {
  value: number;
  /** A word that replaces the number in the URL. */
  word?: string;
  names: Names;
  /** If `names` has an object for each language, the name of the field that contains the text. */
  field?: string;
  /** For each language, an object with an `iconResourceUrl`. */
  icons?: Names;
  /** The number of products with this value. */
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
  /** The selected values, in the order in which they were selected. */
  selected: number[];
  /** Adds the selected values to the conditions of a request. */
  parse: (params: SearchParams) => void;
  /** Whether the group is shown even if it has only one value. */
  notInclusive?: boolean;
  /** Whether the selection changes together with the tags that filter the whole shop. */
  readonly isPermanent?: boolean;
  /** Returns whether the shopper can't deselect this value at the moment. */
  isLocked?: (value: number) => boolean;
  /**
   * The screen sets this function to reload its list. It is called when something else than a tap on a filter changes
   * the selection.
   */
  changed?: () => unknown;
}
