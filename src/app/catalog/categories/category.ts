import type { PerLanguage } from '../../product/product';
import { CATEGORIES_TYPES, CategoriesType } from '../../product/enums';

/** The request for the category tree. */
export const TREE = { url: 'v2/retailers/:rid/tree' };

export interface Category {
  id: number;
  names: PerLanguage<string>;
  /** A single name, which the app translates itself. Used if `names` is empty. */
  name?: string;
  type?: CategoriesType;
  /** Whether the sitemap lists only the direct subcategories of this category, not those below them. */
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

/** Returns the category's type. If it is inherited, returns that of the nearest ancestor with its own type. */
export const actualType = (path: Category[]): CategoriesType =>
  path.map(({ type }) => type).find(type => type && type !== CATEGORIES_TYPES.INHERIT) ?? CATEGORIES_TYPES.REGULAR;

/** Returns the category, followed by its parent and grandparent, if it has them. Undefined if the id is unknown. */
export function findCategoryWithAncestors(id: number, categories: Category[] = []): Category[] | undefined {
  for (const category of categories) {
    if (category.id === id) return [category];
    const path = findCategoryWithAncestors(id, category.subCategories);
    if (path) return [...path, category];
  }
  return undefined;
}

declare module '../../frame/config/config' {
  interface ConfigRecords {
    /** Undefined until the tree is loaded. */
    tree?: CategoryTree;
  }
}
