import { NgTemplateOutlet } from '@angular/common';
import { Component, ElementRef, Injector, inject, viewChild } from '@angular/core';
import { AnchorUISref, RawParams, StateService, Transition, TransitionService, UISref } from '@uirouter/angular';
import { DeliveryNoSlots } from '../../areas/delivery-no-slots-popup/delivery-no-slots';
import { UpcomingDelivery } from '../../areas/upcoming-delivery';
import { User } from '../../account/user';
import { Cart } from '../../cart/cart';
import { QvSearchAutocomplete } from '../../catalog/search/search-autocomplete/search-autocomplete';
import type { AutocompleteChoice } from '../../frame/widgets/autocomplete/autocomplete';
import { Config } from '../../frame/config/config';
import { Events } from '../../frame/events';
import { fetchPart } from '../../frame/fetch-part';
import { NamePipe, name, shopTitle } from '../../frame/filters/name';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { tryParseJson } from '../../frame/json';
import { ImagePipe } from '../../frame/filters/image';
import { Root } from '../../frame/root';
import { BackButton } from '../../frame/routing/back-button';
import { QvVerticalValueSlider } from '../../frame/widgets/vertical-value-slider';
import { HubBand } from './hub-band';
import { ItemLimitWarning } from '../../areas/limits/item-limit-warning';
import { Navigation, Shortcut } from '../../frame/navigation';
import { quietly } from '../../frame/quietly';
import { IconButton } from '../../frame/widgets/icon-button';
import { ShopperEntry } from './shopper-entry';
// A separate import of the type. Otherwise the suggestions would become part of the first load.
import type { SearchFilter } from './search-suggestions';
import { SearchSuggestions } from './search-suggestions';

const SEARCH = 'app.search';

/** The bar at the top of most screens. */
@Component({
  selector: 'app-header',
  imports: [
    AnchorUISref,
    HubBand,
    IconButton,
    ImagePipe,
    ItemLimitWarning,
    NamePipe,
    NgTemplateOutlet,
    QvIcon,
    QvSearchAutocomplete,
    QvVerticalValueSlider,
    SearchSuggestions,
    ShopperEntry,
    TranslatePipe,
    UISref,
  ],
  templateUrl: './header.html',
  styleUrl: './header.scss',
  host: { '[class.header-new-navbar]': 'isEnableNewNavBar' },
})
export class AppHeader {
  protected readonly back = inject(BackButton);
  protected readonly cart = inject(Cart);
  protected readonly config = inject(Config);
  protected readonly navigation = inject(Navigation);
  private readonly noSlots = inject(DeliveryNoSlots);
  protected readonly root = inject(Root);
  protected readonly state = inject(StateService);
  private readonly upcoming = inject(UpcomingDelivery);
  protected readonly user = inject(User);
  protected readonly isHubChild = document.documentElement.classList.contains('hub-child');

  /** The text in the search field. If the search screen is already open, this is that screen's query at first. */
  protected searchQuery: string = this.state.params['query'] ?? '';
  protected inputInFocus = false;
  private readonly field = viewChild<ElementRef<HTMLInputElement>>('field');
  /** The screen before the search. Submitting an empty search returns there. */
  private left?: { name: string; params: RawParams };

  constructor() {
    const injector = inject(Injector);
    const events = inject(Events);
    const transitions = inject(TransitionService);
    transitions.onStart({}, transition => this.clearSearchOrNoteLeftScreen(transition));
    transitions.onSuccess({ to: SEARCH }, t => {
      if (!t.dynamic()) this.searchQuery = t.params()['query'] ?? '';
    });

    quietly(this.user.getUserSettings());
    events.on('cart.lines.add.click', () => {
      if (this.upcoming.noAvailableDeliverySlots) void this.noSlots.showDeliveryNoAvailableSlotsPopup();
    });
    void this.config.waitForInit().then(async () => {
      if (!this.config.retailer?.settings.enablePersonalizedCoupons) return;
      const { CouponCount } = await fetchPart(() => import('../../loyalty/coupon-count'));
      injector.get(CouponCount);
    });
  }

  protected get isEnableNewNavBar(): boolean {
    return !!this.navigation.mobileNavbarConfig.isEnable?.appHeader;
  }

  protected get isHome(): boolean {
    return this.state.is('app.home') ?? false;
  }

  protected get cartName(): string {
    const { lines } = this.cart.total;
    return translate('Cart') + (lines ? `${translate(',')} ${lines} ${translate('items', lines)}` : '');
  }

  protected get couponsName(): string {
    const { numberOfCoupons: count } = this.navigation;
    return translate('My coupons') + (count ? `${translate(',')} ${count}` : '');
  }

  protected get placeholder(): string {
    const { retailer, language } = this.config;
    const shop = shopTitle();
    const own = tryParseJson<Record<number, string>>(retailer?.settings.searchText, {})[language.id];
    const slot = translate('searchtext_storename_placeholder');
    // The retailer may have written the placeholder for the shop's name in another language.
    if (own) return own.replace(own.includes(slot) ? slot : /\{.+?\}/, () => shop);
    // In a right-to-left language, a long text would hide the beginning of a name in Latin letters, so the name is left
    // out. On the home screen, the input is wider.
    const isCut = !this.isHome && language.direction === 'rtl' && /[a-z]/i.test(shop);
    return shop && !isCut ? translate('Search {name}').replace('{name}', () => shop) : translate('Search');
  }

  /** Returns the URL of the retailer's own icon. There is another version of it for the top of the home screen. */
  protected iconUrl({ iconSvg }: Shortcut): string {
    return name(this.isHome && this.root.isAtTop ? iconSvg?.unselected : iconSvg?.selected);
  }

  protected shortcut(key: string): Shortcut {
    return this.navigation.mobileNavbarConfig.shortcuts?.[key] ?? { shortcutTo: key };
  }

  protected searchByQuery(choice?: AutocompleteChoice<string, SearchFilter>): void {
    if (choice?.option.value) this.searchQuery = choice.option.value;
    const { searchQuery: query, left } = this;
    const filter = choice?.filter;
    if (query.trim()) {
      const params = { query, filters: null, sort: null, filter: typeof filter === 'object' ? filter.id : filter };
      this.state.go(SEARCH, params);
    } else if (left && this.state.is(SEARCH)) this.state.go(left.name, left.params);
    // Closes the keyboard. This has to wait, because the list of suggestions returns the focus to the input after a
    // choice.
    setTimeout(() => this.field()?.nativeElement.blur(), 100);
  }

  /**
   * Cancels typing. The input shows the current search again, so that the next one doesn't start with the cancelled
   * text.
   */
  protected resetQueryAndBlur(): void {
    this.searchQuery = this.state.params['query'] ?? '';
    this.field()?.nativeElement.blur();
  }

  private clearSearchOrNoteLeftScreen(transition: Transition): void {
    if (transition.dynamic()) return;
    const [from, to] = [transition.from(), transition.to()];
    const { searchQuery } = this;
    const forget = () => {
      // Keep the text if the change of screen was prevented, for example by an open dialog, or if the shopper has
      // started to type.
      if (transition.success !== false && this.searchQuery === searchQuery) this.searchQuery = '';
    };
    if (to.name !== SEARCH) setTimeout(forget, 100);
    else if (from.name !== SEARCH)
      this.left = from.name ? { name: from.name, params: transition.params('from') } : undefined;
  }
}
