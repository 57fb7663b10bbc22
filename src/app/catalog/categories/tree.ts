import { Injectable, inject } from '@angular/core';
import { ChosenArea } from '../../areas/chosen-area';
import { Session } from '../../account/session';
import type { Product } from '../../product/product';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { Category, CategoryTree, TREE, actualType, findCategoryWithAncestors } from './category';
import { CATEGORIES_TYPES, CategoriesType } from '../../product/enums';

/** The category tree, reduced to the categories that the shopper may see at their branch. */
@Injectable({ providedIn: 'root' })
export class Tree {
  private readonly api = inject(Api);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly session = inject(Session);
  private tree?: Promise<CategoryTree>;

  /**
   * Returns the tree, without the categories that the branch hides. All callers share the tree, so they must not change
   * it. `force` filters the tree again. No screen needs that, because the app reloads after a change of branch.
   */
  getTree(force = false): Promise<CategoryTree> {
    if (!this.tree || force) {
      const tree = (this.tree = this.loadVisibleTree());
      tree.catch(() => this.tree === tree && (this.tree = undefined));
    }
    return this.tree;
  }

  /** Returns the category, followed by its parent and grandparent, if it has them. Undefined if the id is unknown. */
  async getCategory(id: number | string): Promise<Category[] | undefined> {
    return findCategoryWithAncestors(Number(id), (await this.getTree()).categories);
  }

  async getCategoryActualTypeByCategoryId(id: number | string): Promise<CategoriesType> {
    return actualType((await this.getCategory(id)) ?? []);
  }

  /** Returns the type of the shelf (the lowest category) that contains the product. */
  async getCategoryActualTypeByProductData({ family }: Pick<Product, 'family'>): Promise<CategoriesType> {
    const shelf = family?.categories?.[2];
    return shelf ? this.getCategoryActualTypeByCategoryId(shelf.id) : CATEGORIES_TYPES.REGULAR;
  }

  private async loadVisibleTree(): Promise<CategoryTree> {
    const [tree] = await Promise.all([
      this.config.tree ?? this.api.request<CategoryTree>(TREE, { fireAndForgot: true }),
      this.chosen.waitForBranchId(),
    ]);
    const organization = this.session.getUserLoginData()?.branchKeyOrganization;
    tree.categories = removeHiddenCategories(tree.categories, this.chosen.branch!.id, organization);
    return (this.config.tree = tree);
  }
}

function removeHiddenCategories(categories: Category[], branch: number, organization?: number): Category[] {
  const key = organization ? `${branch}_${organization}` : branch;
  const isHiddenFromOrganization = ({ organizations }: Category) =>
    !!organization && organizations?.some(({ id, isVisible }) => id === organization && isVisible === false);
  const shown = categories.filter(
    category => category.branches?.[key]?.isVisible && !isHiddenFromOrganization(category),
  );
  for (const category of shown) {
    if (category.subCategories)
      category.subCategories = removeHiddenCategories(category.subCategories, branch, organization);
  }
  return shown;
}
