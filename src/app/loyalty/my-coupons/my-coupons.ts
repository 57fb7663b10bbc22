import { Component, DestroyRef, OnInit, inject, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { RawParams, StateService, Transition } from '@uirouter/angular';
import { ShopperCoupons } from '../shopper-coupons';
import { Cart } from '../../cart/cart';
import { CART_LINE_TYPES } from '../../cart/enums';
import type { CartLine } from '../../cart/types';
import { FiltersManager } from '../../catalog/filters/filters-manager';
import type { SideFilter } from '../../catalog/filters/side-filter';
import { ToolBar } from '../../catalog/filters/tool-bar/tool-bar';
import type { FilterOptions, SearchParams } from '../../catalog/lists/search-params';
import type { Aborted } from '../../frame/api/types';
import { Config } from '../../frame/config/config';
import { Events } from '../../frame/events';
import { FILTERS } from '../../frame/filters/filters';
import { QvIcon } from '../../frame/icons/icon';
import { IMAGES_PATHS } from '../../frame/images';
import { LoadFailed } from '../../frame/widgets/load-failed';
import { Coupons } from '../coupons';
import { CouponTile } from '../coupon-tile';
import type { CouponsAnswer, UserCoupon } from '../types';

/** The type of the coupons that are in the cart and wait for their products. The cart knows them, whatever the back end says. */
const WAITING = 5;

/** The shopper's personal coupons, which follow the cart. */
@Component({
  selector: 'qv-my-coupons',
  imports: [FILTERS, FormsModule, LoadFailed, QvIcon, CouponTile, ToolBar],
  templateUrl: './my-coupons.html',
  styleUrl: './my-coupons.scss',
})
export class MyCouponsCtrl implements OnInit {
  protected readonly cart = inject(Cart);
  private readonly destroyRef = inject(DestroyRef);
  private readonly events = inject(Events);
  private readonly manager = inject(FiltersManager);
  private readonly shopperCoupons = inject(ShopperCoupons);
  private readonly state = inject(StateService);
  protected readonly config = inject(Config);
  private readonly service = inject(Coupons);
  /** All the shopper's coupons, unless they couldn't be had. */
  readonly couponsData = input<CouponsAnswer>();

  protected readonly poster = IMAGES_PATHS.MY_COUPONS_POSTER;
  protected coupons: UserCoupon[] = [];
  /** Those that there were when the list was last shown whole. */
  private all: UserCoupon[] = [];
  protected points = 0;
  protected loadingCoupons = true;
  protected failed = false;
  protected couponFilter?: string;
  protected couponCode = '';
  protected sideMenuFilters: SideFilter[] = [];
  private types!: SideFilter;
  /** The list is that of a search. */
  private isClickedSearchBtn = false;
  /** The next answer also says what there is to choose from. */
  private isRefreshing = false;
  /** A coupon came into the cart or left it: what the shopper has in points has changed with it. */
  private couponReceived = false;

  async ngOnInit(): Promise<void> {
    const { destroyRef, events, manager } = this;
    const noted = ({ lines }: { lines: CartLine[] }) => {
      if (lines[0]?.type === CART_LINE_TYPES.COUPON) this.couponReceived = true;
    };
    events.on('cart.lines.add', noted, destroyRef);
    events.on('cart.lines.remove', noted, destroyRef);
    events.on('cart.update.complete', () => this.followCart(), destroyRef);

    const known = this.couponsData();
    this.all = known?.coupons ?? [];
    const options = Promise.resolve(known ? this.options(known) : { tags: [], categories: [] });
    this.types = manager.getTypesFilter(options, 'type.id');
    this.sideMenuFilters = [this.types, manager.getCategoriesFilter(options, 'category.id')];
    await manager.setFiltersFromUrl(this.sideMenuFilters, this.state.params['filters']);
    // What is chosen and isn't there is given up.
    for (const filter of this.sideMenuFilters) filter.changed = () => this.onFiltersChange();
    if (known && !this.isNarrowed) this.show(known);
    else await this.loadCoupons(!known);
  }

  /** "Back" and links may change only the filters. */
  async uiOnParamsChanged(changed: RawParams, transition: Transition): Promise<void> {
    if (this.manager.isOwnChange(transition) || !('filters' in changed)) return;
    await this.manager.setFiltersFromUrl(this.sideMenuFilters, this.state.params['filters']);
    await this.loadCoupons();
  }

  protected async onFiltersChange(): Promise<void> {
    void this.manager.setFiltersToUrl(this.sideMenuFilters);
    await this.loadCoupons();
  }

  protected searchCoupon(text = ''): void {
    this.couponFilter = text;
    this.isClickedSearchBtn = true;
    void this.loadCoupons(true);
  }

  protected clearSearch(): void {
    this.couponFilter = '';
    this.onSearchInputChange();
  }

  /** Typing alone doesn't search; an empty field ends the search. */
  protected onSearchInputChange(): void {
    if (!this.isClickedSearchBtn || this.couponFilter) return;
    this.isClickedSearchBtn = false;
    void this.loadCoupons(true);
  }

  protected async addCouponToCart(): Promise<void> {
    if (await this.cart.addCoupon(this.couponCode, 'My Coupon')) this.couponCode = '';
  }

  /** A newer list takes the place of one that is on its way. With `refresh` what there is to choose from comes anew, too. */
  protected async loadCoupons(refresh = false): Promise<void> {
    this.isRefreshing ||= refresh;
    this.loadingCoupons = true;
    this.failed = false;
    const params: SearchParams = {};
    for (const filter of this.sideMenuFilters) filter.parse(params);
    try {
      const { couponFilter: searchFilter } = this;
      const answer = await this.service.get({ searchFilter, ...params }, { id: 'myCoupons', ownLoading: true });
      if (this.destroyRef.destroyed) return;
      this.show(answer);
      if (this.isRefreshing) this.refresh(answer);
    } catch (error) {
      if ((error as Partial<Aborted>).aborted) return;
      this.failed = true;
      this.loadingCoupons = false;
    }
  }

  private get isNarrowed(): boolean {
    return this.sideMenuFilters.some(({ selected }) => selected.length);
  }

  private show({ coupons, points, totalCoupons }: CouponsAnswer): void {
    this.loadingCoupons = false;
    this.coupons = coupons;
    this.points = points;
    // Some of them say nothing of the others, which may be in the cart.
    if (this.couponFilter || this.isNarrowed) return;
    this.all = coupons;
    this.shopperCoupons.setGlobalCouponRedemptions(coupons);
    this.events.emit('numberOfCouponsChanged', totalCoupons);
  }

  /** What is chosen and isn't there any more would leave the list empty for no reason that shows. */
  private refresh(answer: CouponsAnswer): void {
    const [types, categories] = this.sideMenuFilters;
    const options = this.options(answer);
    this.isRefreshing = false;
    types.items = this.manager.getTypesFilterPlain(options);
    categories.items = this.manager.getCategoriesFilterPlain(options);
    const before = [...types.selected, ...categories.selected].length;
    for (const filter of this.sideMenuFilters) {
      filter.selected = filter.selected.filter(id => filter.items.some(({ value }) => value === id));
    }
    if ([...types.selected, ...categories.selected].length < before) void this.onFiltersChange();
  }

  private options({ tags, categories }: CouponsAnswer): FilterOptions {
    const own = tags.map(tag => ({ ...tag, id: Number(tag.id) })).filter(({ id }) => id !== WAITING);
    return { tags: [...own, ...this.waiting], categories };
  }

  /** The type of the coupons that wait, with their number; none when none does. */
  private get waiting(): { id: number; name: string; count: number }[] {
    const reminders = Object.values(this.cart.specialReminders.onCoupons ?? {});
    const ids = new Set(reminders.filter(({ awarded }) => !awarded).map(({ localId }) => localId));
    const count = this.all.filter(({ special }) => special && ids.has(special.localId)).length;
    return count ? [{ id: WAITING, name: 'Clipped but not in cart', count }] : [];
  }

  /** Asks for the list only when the cart's coupons have changed, which the list itself never does. */
  private followCart(): void {
    const { types, waiting } = this;
    const before = types.items.find(({ value }) => value === WAITING)?.count;
    if (!this.couponReceived && before === waiting[0]?.count) return;
    this.couponReceived = false;
    types.items = types.items.filter(({ value }) => value !== WAITING);
    types.items.push(...this.manager.getTypesFilterPlain({ tags: waiting }));
    if (waiting.length || !types.selected.includes(WAITING)) return void this.loadCoupons();
    types.selected = types.selected.filter(id => id !== WAITING);
    void this.onFiltersChange();
  }
}
