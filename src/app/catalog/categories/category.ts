import type { PerLanguage } from '../../product/product';
import { CATEGORIES_TYPES, CategoriesType } from '../../product/enums';

/** The request for the category tree. */
export const TREE = { url: 'v2/retailers/:rid/tree' };

/** A category of the tree. */
export interface Category {
  id: number;
  names: PerLanguage<string>;
  /** Where it has none in the shopper's language. */
  name?: string;
  type?: CategoriesType;
  /** Its shelves show specials, and have no pages of their own. */
  bySpecialCategories?: boolean;
  level?: number;
  subCategories?: Category[];
  iconImage?: string;
  iconSelectedImage?: string;
  mobileImage?: string;
  imageUrl?: string;
  categoryDescription?: string;
  description?: string;
  keywords?: string;
  categorySort?: { sortType: number; topPriority: string }[];
  branches?: Record<string, { isVisible?: boolean }>;
  organizations?: { id: number; isVisible?: boolean }[];
}

export interface CategoryTree {
  categories: Category[];
}

/** The first type on the way up from a category that isn't its parent's. */
export const actualType = (path: Category[]): CategoriesType =>
  path.map(({ type }) => type).find(type => type && type !== CATEGORIES_TYPES.INHERIT) ?? CATEGORIES_TYPES.REGULAR;

/** The category, its parent and its grandparent, as far as there are any; nothing for an unknown one. */
export function pathTo(id: number, categories: Category[] = []): Category[] | undefined {
  for (const category of categories) {
    if (category.id === id) return [category];
    const path = pathTo(id, category.subCategories);
    if (path) return [...path, category];
  }
  return undefined;
}

declare module '../../frame/config/config' {
  interface ConfigRecords {
    /** Absent until it has been fetched. */
    tree?: CategoryTree;
  }
}
