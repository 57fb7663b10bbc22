import { Component, OnInit, inject, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { ShopperCoupons } from '../shopper-coupons';
import { Cart } from '../../cart/cart';
import { CART_LINE_TYPES } from '../../cart/enums';
import type { CartLine } from '../../cart/types';
import { ToolBar } from '../../catalog/filters/tool-bar/tool-bar';
import { FilteredList } from '../../catalog/lists/filtered-list';
import type { FilterOptions, SearchParams } from '../../catalog/lists/search-params';
import type { Aborted } from '../../frame/api/types';
import { Config } from '../../frame/config/config';
import { Events } from '../../frame/events';
import { FILTERS } from '../../frame/filters/filters';
import { QvIcon } from '../../frame/icons/icon';
import { IMAGES_PATHS } from '../../frame/images';
import { IconButton } from '../../frame/widgets/icon-button';
import { LoadFailed } from '../../frame/widgets/load-failed';
import { Coupons } from '../coupons';
import { CouponTile } from '../coupon-tile';
import type { CouponsAnswer, UserCoupon } from '../types';

/**
 * Id of the filter option for coupons that are in the cart without all the products that they require. The app counts
 * these coupons itself, and ignores the back end's number.
 */
const WAITING = 5;
/** The name under which a request contains the types of coupons to search for. */
const TYPE = 'type.id';

/** The screen with the shopper's personal coupons. It is updated when the coupons in the cart change. */
@Component({
  selector: 'qv-my-coupons',
  imports: [FILTERS, FormsModule, IconButton, LoadFailed, QvIcon, CouponTile, ToolBar],
  templateUrl: './my-coupons.html',
  styleUrl: './my-coupons.scss',
})
export class MyCouponsCtrl extends FilteredList implements OnInit {
  protected readonly cart = inject(Cart);
  private readonly events = inject(Events);
  private readonly shopperCoupons = inject(ShopperCoupons);
  protected readonly config = inject(Config);
  private readonly service = inject(Coupons);
  /** All coupons of the shopper. Undefined if they couldn't be loaded. */
  readonly couponsData = input<CouponsAnswer>();

  /** One response contains all coupons, so there are no further pages to load. */
  protected readonly pages = { start: () => this.showOrLoadCoupons(), reset: () => this.loadCoupons() };
  protected readonly poster = IMAGES_PATHS.MY_COUPONS_POSTER;
  protected coupons: UserCoupon[] = [];
  /** All coupons of the shopper, as of the last response without a search or filters. */
  private all: UserCoupon[] = [];
  protected points = 0;
  protected loadingCoupons = true;
  protected failed = false;
  protected couponFilter?: string;
  protected couponCode = '';
  /** The text of the last search. The search field may already contain another one. */
  private searched?: string;
  /** Whether the next response also updates the options of the filters. */
  private isRefreshing = false;
  /**
   * Whether a coupon was added to the cart or removed from it. If so, the list is reloaded after the cart's next
   * update, because the shopper's points may have changed, too.
   */
  private couponReceived = false;

  async ngOnInit(): Promise<void> {
    const { destroyed, events, manager } = this;
    const noteCouponChange = ({ lines }: { lines: CartLine[] }) => {
      if (lines[0]?.type === CART_LINE_TYPES.COUPON) this.couponReceived = true;
    };
    events.on('cart.lines.add', noteCouponChange, destroyed);
    events.on('cart.lines.remove', noteCouponChange, destroyed);
    events.on('cart.update.complete', () => this.reloadIfCouponsChanged(), destroyed);

    const known = this.couponsData();
    this.all = known?.coupons ?? [];
    const options = Promise.resolve(known ? this.getFilterOptions(known) : { tags: [], categories: [] });
    await this.startWithFilters([
      manager.getTypesFilter(options, TYPE),
      manager.getCategoriesFilter(options, 'category.id'),
    ]);
  }

  private async showOrLoadCoupons(): Promise<void> {
    const known = this.couponsData();
    if (known && !this.hasActiveFilters) this.showAndShareCoupons(known);
    else await this.loadCoupons(!known);
  }

  protected searchCoupon(text = ''): void {
    this.couponFilter = this.searched = text;
    void this.loadCoupons(true);
  }

  protected clearSearch(): void {
    this.couponFilter = '';
    this.onSearchInputChange();
  }

  /** Ends the search if the shopper has emptied the field. Doesn't search while they are typing. */
  protected onSearchInputChange(): void {
    if (!this.searched || this.couponFilter) return;
    this.searched = '';
    void this.loadCoupons(true);
  }

  protected async addCouponToCart(): Promise<void> {
    const { couponCode } = this;
    const isDone = await this.cart.addCoupon(couponCode, 'My Coupon');
    // The shopper may have entered the next code in the meantime.
    if (isDone && couponCode === this.couponCode) this.couponCode = '';
  }

  /**
   * Loads the coupons that match the search and the filters. Cancels earlier requests. With `refresh`, also updates the
   * options of the filters.
   */
  protected async loadCoupons(refresh = false): Promise<void> {
    this.isRefreshing ||= refresh;
    this.loadingCoupons = true;
    this.failed = false;
    const params: SearchParams = {};
    for (const filter of this.filters) filter.parse(params);
    const { term } = params.filters?.must ?? {};
    // The back end expects these ids as texts.
    if (term?.[TYPE]) term[TYPE] = this.filters[0].selected.map(String);
    try {
      const { searched: searchFilter } = this;
      const answer = await this.service.get({ searchFilter, ...params }, { id: 'myCoupons', ownLoading: true });
      if (this.destroyed.destroyed) return;
      this.showAndShareCoupons(answer);
      if (this.isRefreshing) this.refresh(answer);
    } catch (error) {
      if ((error as Partial<Aborted>).aborted) return;
      this.failed = true;
      this.loadingCoupons = false;
    }
  }

  private get hasActiveFilters(): boolean {
    return this.filters.some(({ selected }) => selected.length);
  }

  private showAndShareCoupons({ coupons, points, totalCoupons }: CouponsAnswer): void {
    this.loadingCoupons = false;
    this.coupons = coupons;
    this.points = points;
    // The code below needs all coupons, but a search or a filter may have left out some.
    if (this.searched || this.hasActiveFilters) return;
    this.all = coupons;
    this.shopperCoupons.setGlobalCouponRedemptions(coupons);
    this.events.emit('numberOfCouponsChanged', totalCoupons);
  }

  private refresh(answer: CouponsAnswer): void {
    const [types, categories] = this.filters;
    const options = this.getFilterOptions(answer);
    this.isRefreshing = false;
    this.manager.offer(types, this.manager.getTypesFilterPlain(options));
    this.manager.offer(categories, this.manager.getCategoriesFilterPlain(options));
  }

  private getFilterOptions({ tags, categories }: CouponsAnswer): FilterOptions {
    const own = tags.map(tag => ({ ...tag, id: Number(tag.id) })).filter(({ id }) => id !== WAITING);
    return { tags: [...own, ...this.incompleteOption], categories };
  }

  /** The filter option `WAITING`, or an empty list if there are no such coupons. */
  private get incompleteOption(): { id: number; name: string; count: number }[] {
    const reminders = Object.values(this.cart.specialReminders.onCoupons ?? {});
    const ids = new Set(reminders.filter(({ awarded }) => !awarded).map(({ localId }) => localId));
    const count = this.all.filter(({ special }) => special && ids.has(special.localId)).length;
    return count ? [{ id: WAITING, name: 'Clipped but not in cart', count }] : [];
  }

  /** Reloads the list if the coupons in the cart have changed. */
  private reloadIfCouponsChanged(): void {
    const [types] = this.filters;
    const { incompleteOption } = this;
    const before = types.items.find(({ value }) => value === WAITING)?.count;
    if (!this.couponReceived && before === incompleteOption[0]?.count) return;
    this.couponReceived = false;
    const others = types.items.filter(({ value }) => value !== WAITING);
    const isReloading = this.manager.offer(types, [
      ...others,
      ...this.manager.getTypesFilterPlain({ tags: incompleteOption }),
    ]);
    if (!isReloading) void this.loadCoupons();
  }
}
