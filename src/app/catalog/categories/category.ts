import type { PerLanguage } from '../../product/product';
import type { CategoriesType } from '../../product/enums';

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

declare module '../../frame/config/config' {
  interface ConfigRecords {
    /** Absent until it has been fetched. */
    tree?: CategoryTree;
  }
}
