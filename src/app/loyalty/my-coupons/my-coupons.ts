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

/** The type of the coupons that are in the cart and wait for their products. The cart knows them, whatever the back end says. */
const WAITING = 5;
/** The field by which the back end finds the coupons of a type. */
const TYPE = 'type.id';

/** The shopper's personal coupons, which follow the cart. */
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
  /** All the shopper's coupons, unless they couldn't be had. */
  readonly couponsData = input<CouponsAnswer>();

  /** All of them come at once. */
  protected readonly pages = { start: () => this.start(), reset: () => this.loadCoupons() };
  protected readonly poster = IMAGES_PATHS.MY_COUPONS_POSTER;
  protected coupons: UserCoupon[] = [];
  /** Those that there were when the list was last shown whole. */
  private all: UserCoupon[] = [];
  protected points = 0;
  protected loadingCoupons = true;
  protected failed = false;
  protected couponFilter?: string;
  protected couponCode = '';
  /** What the list was searched for; another text may be in the field. */
  private searched?: string;
  /** The next answer also says what there is to choose from. */
  private isRefreshing = false;
  /** A coupon came into the cart or left it: what the shopper has in points has changed with it. */
  private couponReceived = false;

  async ngOnInit(): Promise<void> {
    const { destroyed, events, manager } = this;
    const noted = ({ lines }: { lines: CartLine[] }) => {
      if (lines[0]?.type === CART_LINE_TYPES.COUPON) this.couponReceived = true;
    };
    events.on('cart.lines.add', noted, destroyed);
    events.on('cart.lines.remove', noted, destroyed);
    events.on('cart.update.complete', () => this.followCart(), destroyed);

    const known = this.couponsData();
    this.all = known?.coupons ?? [];
    const options = Promise.resolve(known ? this.options(known) : { tags: [], categories: [] });
    await this.show([manager.getTypesFilter(options, TYPE), manager.getCategoriesFilter(options, 'category.id')]);
  }

  private async start(): Promise<void> {
    const known = this.couponsData();
    if (known && !this.isNarrowed) this.take(known);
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

  /** Typing alone doesn't search; an empty field ends the search. */
  protected onSearchInputChange(): void {
    if (!this.searched || this.couponFilter) return;
    this.searched = '';
    void this.loadCoupons(true);
  }

  protected async addCouponToCart(): Promise<void> {
    const { couponCode } = this;
    const isDone = await this.cart.addCoupon(couponCode, 'My Coupon');
    // The next one may have been typed meanwhile.
    if (isDone && couponCode === this.couponCode) this.couponCode = '';
  }

  /** A newer list takes the place of one that is on its way. With `refresh` what there is to choose from comes anew, too. */
  protected async loadCoupons(refresh = false): Promise<void> {
    this.isRefreshing ||= refresh;
    this.loadingCoupons = true;
    this.failed = false;
    const params: SearchParams = {};
    for (const filter of this.filters) filter.parse(params);
    const { term } = params.filters?.must ?? {};
    // They came as texts.
    if (term?.[TYPE]) term[TYPE] = this.filters[0].selected.map(String);
    try {
      const { searched: searchFilter } = this;
      const answer = await this.service.get({ searchFilter, ...params }, { id: 'myCoupons', ownLoading: true });
      if (this.destroyed.destroyed) return;
      this.take(answer);
      if (this.isRefreshing) this.refresh(answer);
    } catch (error) {
      if ((error as Partial<Aborted>).aborted) return;
      this.failed = true;
      this.loadingCoupons = false;
    }
  }

  private get isNarrowed(): boolean {
    return this.filters.some(({ selected }) => selected.length);
  }

  private take({ coupons, points, totalCoupons }: CouponsAnswer): void {
    this.loadingCoupons = false;
    this.coupons = coupons;
    this.points = points;
    // Some of them say nothing of the others, which may be in the cart.
    if (this.searched || this.isNarrowed) return;
    this.all = coupons;
    this.shopperCoupons.setGlobalCouponRedemptions(coupons);
    this.events.emit('numberOfCouponsChanged', totalCoupons);
  }

  private refresh(answer: CouponsAnswer): void {
    const [types, categories] = this.filters;
    const options = this.options(answer);
    this.isRefreshing = false;
    this.manager.offer(types, this.manager.getTypesFilterPlain(options));
    this.manager.offer(categories, this.manager.getCategoriesFilterPlain(options));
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
    const [types] = this.filters;
    const { waiting } = this;
    const before = types.items.find(({ value }) => value === WAITING)?.count;
    if (!this.couponReceived && before === waiting[0]?.count) return;
    this.couponReceived = false;
    const others = types.items.filter(({ value }) => value !== WAITING);
    const isReloading = this.manager.offer(types, [...others, ...this.manager.getTypesFilterPlain({ tags: waiting })]);
    if (!isReloading) void this.loadCoupons();
  }
}
