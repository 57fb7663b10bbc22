import type { Names } from '../../frame/filters/name';
import type { SearchParams } from '../lists/search-params';

/** One value by which a list can be narrowed. */
export interface FilterItem {
  value: number;
  /** Stands for the value in the address. */
  word?: string;
  names: Names;
  /** Where each language has a record, the field that holds the text. */
  field?: string;
  /** Records with `iconResourceUrl`. */
  icons?: Names;
  /** Products that have it. */
  count?: number;
}

/** A group of such values, with those that the shopper selected. It belongs to the screen that made it. */
export interface SideFilter {
  /** Its key in the address. */
  name: string;
  title: () => string;
  /** Empty until they have been fetched. */
  items: FilterItem[];
  /** They show as they stand in `items`, and not by name. */
  isInOrder?: boolean;
  /** In the order in which they were selected. */
  selected: number[];
  /** Narrows a request to what is selected. */
  parse: (params: SearchParams) => void;
  /** Shown even with a single value. */
  notInclusive?: boolean;
  /** Follows the tags by which the whole shop is filtered. */
  readonly isPermanent?: boolean;
  /** The shopper can't give that value up now. */
  isLocked?: (value: number) => boolean;
  /** Called when the selection changed without the shopper's doing; the screen loads its list anew. */
  changed?: () => unknown;
}
