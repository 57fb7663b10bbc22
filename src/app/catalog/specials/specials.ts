import { Component, OnInit, inject } from '@angular/core';
import { DataLayer } from '../../analytics/data-layer';
import { EVENTS } from '../../analytics/enums';
import { Config } from '../../frame/config/config';
import { FILTERS } from '../../frame/filters/filters';
import { IMAGES_PATHS } from '../../frame/images';
import { FilteredList } from '../lists/filtered-list';
import { OfferPages } from '../lists/offer-pages';
import { Offers } from './offers';
import { PagesEnd } from '../lists/pages-end/pages-end';
import { PAGE_SIZE, SearchParams, SpecialPage } from '../lists/search-params';
import { SpecialList } from './special-list/special-list';
import { ToolBar } from '../filters/tool-bar/tool-bar';
import { createSpecialTypeFilter } from './special-type-filter';

/** The screen with the specials that are valid now: all of them, or those of one category. */
@Component({
  selector: 'qv-specials',
  imports: [FILTERS, PagesEnd, SpecialList, ToolBar],
  templateUrl: './specials.html',
  styleUrl: '../categories/category-products/category-products.scss',
})
export class SpecialsCtrl extends FilteredList implements OnInit {
  protected readonly config = inject(Config);
  private readonly dataLayer = inject(DataLayer);
  private readonly offers = inject(Offers);

  protected readonly pages = new OfferPages(from => this.getPage(from));
  protected readonly poster = IMAGES_PATHS.SALES_POSTER;
  protected specialCategoryName?: string;
  private readonly categoryId: number | undefined = this.state.params['categoryId'];

  async ngOnInit(): Promise<void> {
    void this.loadCategoryName();
    this.pages.listed = ({ specials: products }, productsStartingPosition) =>
      this.dataLayer.push(EVENTS.VIEW_ITEM_LIST, { products, data: { productsStartingPosition } });
    await this.config.waitForInit();
    const options = this.offers.getFilters(this.destroyed);
    const type = createSpecialTypeFilter(this.config.retailer?.loyaltyClubDrivers);
    await this.startWithFilters([
      ...(type ? [type] : []),
      this.manager.getProductTagsFilter(options, this.destroyed, { isSpecials: true }),
      this.manager.getCategoriesFilter(options, 'branch.productsData.categories.id'),
      this.manager.getBrandsFilter(options, 'branch.productsData.brands.id'),
    ]);
  }

  private async loadCategoryName(): Promise<void> {
    if (!this.categoryId) return;
    const categories = await this.offers.getSpecialCategories(true).catch(() => []);
    this.specialCategoryName = categories.find(({ id }) => id === this.categoryId)?.name;
  }

  private async getPage(from: number): Promise<SpecialPage> {
    const params: SearchParams = { from, size: PAGE_SIZE };
    if (this.categoryId) params.filters = { must: { term: { specialCategories: this.categoryId } } };
    for (const filter of this.filters) filter.parse(params);
    return this.offers.getOffers(params, { ownLoading: true });
  }
}
