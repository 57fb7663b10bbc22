import { Component, DoCheck, Injector, afterNextRender, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { DataLayer } from '../../analytics/data-layer';
import { EVENTS } from '../../analytics/enums';
import { Events } from '../../frame/events';
import { FILTERS } from '../../frame/filters/filters';
import { QvIcon } from '../../frame/icons/icon';
import { quietly } from '../../frame/quietly';
import { Root } from '../../frame/root';
import { task } from '../../frame/task';
import { QvFocusManagement } from '../../frame/widgets/focus-management';
import { LoadFailed } from '../../frame/widgets/load-failed';
import { PageTitle } from '../../frame/widgets/page-title';
import { keepInPlaceDuring } from '../../frame/widgets/stay-in-place';
import type { Category } from './category';
import { Tree } from './tree';

declare module '../../frame/events' {
  interface AppEvents {
    /**
     * The shopper tapped a category on this screen. Carries the category, followed by its parent and grandparent, if it
     * has them.
     */
    categoryPage: Category[];
  }
}

/**
 * The screen with the category tree: departments, the aisles of the open department, and the shelves of the open aisle.
 * The URL says which department and which aisle are open, so that "back" closes them again.
 */
@Component({
  selector: 'qv-categories',
  imports: [FILTERS, LoadFailed, PageTitle, QvFocusManagement, QvIcon],
  templateUrl: './categories.html',
  styleUrl: './categories.scss',
})
export class CategoriesCtrl implements DoCheck {
  private readonly dataLayer = inject(DataLayer);
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);
  private readonly state = inject(StateService);
  private readonly tree = inject(Tree);

  protected departments?: Category[];
  private shown?: Category;

  constructor() {
    inject(Root).title = 'All products';
    void this.load();
  }

  /**
   * When another department opens, scrolls its button into view. If the department doesn't have several aisles or
   * shelves to choose from, shows its products instead.
   */
  ngDoCheck(): void {
    const { department } = this;
    if (department === this.shown) return;
    this.shown = department;
    const whole = department && soleProductCategory(department);
    // Only a link can have opened such a department, because `toggleOrEnterDepartment` goes straight to the products.
    if (whole) return this.afterRender(() => this.goToProducts(whole, 'replace'));
    const open = () => document.querySelector('.departments .open');
    this.afterRender(() => open()?.scrollIntoView({ block: 'nearest', inline: 'center' }));
  }

  protected readonly load = task(async () => {
    this.departments = (await this.tree.getTree()).categories;
  });

  protected get department(): Category | undefined {
    return findCategory(this.departments, this.state.params['level1']);
  }

  protected get aisle(): Category | undefined {
    return findCategory(this.department?.subCategories, this.state.params['level2']);
  }

  /** CSS selector of the next department's button. The Tab key goes there from the end of the list of aisles. */
  protected get nextDepartmentSelector(): string | undefined {
    const next = this.departments?.[this.departments.indexOf(this.department!) + 1];
    return next && `#category_${next.id}`;
  }

  protected async toggleOrEnterDepartment(department: Category): Promise<void> {
    this.reportCategoryTap(department);
    const aisles = department.subCategories ?? [];
    const whole = soleProductCategory(department);
    if (whole) this.goToProducts(whole);
    else if (department === this.department) await this.open(null, null);
    else {
      // If the department has only one aisle, opens that, too.
      await this.open(department.id, aisles.length === 1 ? aisles[0].id : null);
      this.afterRender(() => document.querySelector<HTMLElement>('#sub_categories button')?.focus());
    }
  }

  protected toggleAisleOrShowProducts(aisle: Category, button: HTMLElement): void {
    this.reportCategoryTap(aisle);
    const [shelf, ...others] = aisle.subCategories ?? [];
    if (!others.length) this.goToProducts(shelf ?? aisle);
    else {
      const level2 = aisle === this.aisle ? null : aisle.id;
      quietly(keepInPlaceDuring(button, () => this.open(this.department!.id, level2), this.injector));
    }
  }

  protected openCategoryProducts(shelf: Category): void {
    this.reportCategoryTap(shelf);
    this.goToProducts(shelf);
  }

  private afterRender(then: () => void): void {
    afterNextRender(then, { injector: this.injector });
  }

  private open(level1: number | null, level2: number | null): Promise<unknown> {
    return this.state.go('app.categories', { level1, level2 });
  }

  private goToProducts({ id }: Category, location: 'replace' | true = true): void {
    const params = { categoryId: id, level1: null, level2: null };
    void this.state.go('app.categories.categoryProducts', params, { location });
  }

  private reportCategoryTap(category: Category): void {
    void this.tree.getCategory(category.id).then(path => path && this.events.emit('categoryPage', path));
    const data = { category: 'Menu', action: 'Click', label: category.names };
    this.dataLayer.push(EVENTS.SELECT_CONTENT, { data });
  }
}

/**
 * If a department leaves the shopper nothing to choose, returns the category whose products to show at once: the
 * department's only aisle, or the department itself if it has no aisles.
 */
function soleProductCategory(department: Category): Category | undefined {
  const [aisle, ...others] = department.subCategories ?? [];
  if (!aisle) return department;
  return others.length || (aisle.subCategories?.length ?? 0) > 1 ? undefined : aisle;
}

const findCategory = (categories: Category[] | undefined, id: unknown) =>
  categories?.find(each => each.id === Number(id));
