import { NgTemplateOutlet } from '@angular/common';
import { Component, DestroyRef, Injector, inject } from '@angular/core';
import { AnchorUISref, TransitionService, UIRouterGlobals, UISref } from '@uirouter/angular';
import { Cart } from '../../cart/cart';
import { Offers } from '../../catalog/specials/offers';
import { retryOutages } from '../../frame/api/at-last';
import { Config } from '../../frame/config/config';
import { Events } from '../../frame/events';
import { name } from '../../frame/filters/name';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { retailerNameReplacement } from '../../frame/filters/words';
import { Navigation, Shortcut } from '../../frame/navigation';
import { QvIcon } from '../../frame/icons/icon';
import { loadWithRetries } from '../../frame/later';
import { NativeShellService } from '../../frame/shell/native-shell-service';
import { QvVerticalValueSlider } from '../../frame/widgets/vertical-value-slider';

declare module '../../frame/events' {
  interface AppEvents {
    /** The shopper has tapped "Home". If the home screen is already open, it scrolls to its top. */
    'footer.home.click': void;
  }
}

interface Item {
  key: string;
  label: string;
  /** The name for screen readers, if it differs from the label. */
  spoken?: string;
  icon?: string;
  picture?: string;
  color?: string;
  badge?: number;
  /** Whether the item scans a barcode instead of opening a screen. */
  scans?: boolean;
  /** Whether this is the round item in the middle. */
  isRound?: boolean;
}

/** The item that is highlighted on each screen. */
const ICONS: Partial<Record<string, string>> = {
  'app.home': 'home',
  'app.specials': 'specials',
  'app.specialCategories': 'specials',
  'app.specials.special': 'specials',
  'app.categories': 'departments',
  'app.ordersHistory': 'orders',
  'app.myCoupons': 'coupons',
  'app.cart': 'cart',
  'app.retailer.contactUs': 'contact-us',
  'app.recentPurchases': 'my-list',
};

const STATES: Partial<Record<string, string>> = {
  orders: 'app.ordersHistory',
  'scanner-cart': 'app.cart',
  'my-list': 'app.recentPurchases',
  departments: 'app.categories',
  coupons: 'app.myCoupons',
  'contact-us': 'app.retailer.contactUs',
};

/**
 * The bar with links to the main screens. It is at the bottom of the window, or below the header if the window is wide.
 * The retailer can configure its items.
 */
@Component({
  selector: 'app-footer',
  imports: [AnchorUISref, NgTemplateOutlet, QvIcon, QvVerticalValueSlider, TranslatePipe, UISref],
  templateUrl: './footer.html',
  styleUrl: './footer.scss',
  host: { '[class.covered]': 'isHide' },
})
export class AppFooter {
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);
  protected readonly navigation = inject(Navigation);
  private readonly offers = inject(Offers);
  private readonly isNative = !!inject(NativeShellService).shell;

  /** Whether the bar is hidden, because the checkout shows a map. */
  protected isHide = false;
  private hasSpecials = false;
  private readonly router = inject(UIRouterGlobals);

  constructor() {
    if (this.config.hasFourItemFooter) void this.checkForSpecials();
    // Removes the listeners together with the component, because another one replaces it when the window gets wide or
    // narrow.
    const destroyed = inject(DestroyRef);
    this.events.on('cart.hideCartPage', () => (this.isHide = true), destroyed);
    destroyed.onDestroy(inject(TransitionService).onStart({}, () => void (this.isHide = false)) as () => void);
  }

  /** The key of the item for the current screen, or for the one that is being opened. */
  protected get markedIcon(): string | undefined {
    const { transition, current } = this.router;
    return ICONS[(transition?.to() ?? current).name ?? ''];
  }

  protected get items(): Item[] {
    return this.configuredItems ?? this.defaultItems;
  }

  /** Clears the open department, so that the list of all departments opens. */
  protected readonly params = { level1: null, level2: null };

  protected navigationState({ key }: Item): string {
    return STATES[key] ?? `app.${key}`;
  }

  protected emitHomeClick({ key }: Item): void {
    if (key === 'home') this.events.emit('footer.home.click');
  }

  /** Scans a barcode. If it belongs to a product, the product opens above the current screen. */
  protected async scan(): Promise<void> {
    const { BarcodeSearch } = await loadWithRetries(() => import('./barcode-search'));
    await this.injector.get(BarcodeSearch).scanBarcode();
  }

  private async checkForSpecials(): Promise<void> {
    const specials = await retryOutages(() => this.offers.getFirstSpecials()).catch(() => []);
    this.hasSpecials = !!specials.length;
  }

  private get scanner(): Item {
    return {
      key: 'scanner',
      scans: true,
      icon: 'qv-scan',
      label: translate('Scanner'),
      spoken: translate('scanner_accessibility_text'),
    };
  }

  private get fourItems(): Item[] {
    return [
      { key: 'home', icon: 'qv-home', label: translate('Home') },
      { key: 'departments', icon: 'qv-list', label: translate('Shop ') },
      this.scanner,
      this.hasSpecials
        ? { key: 'specials', icon: 'qv-specials', label: retailerNameReplacement(translate('Specials')) }
        : { key: 'my-list', icon: 'qv-icons-recent-purchases-home', label: translate('Lists') },
    ];
  }

  private get defaultItems(): Item[] {
    if (this.config.hasFourItemFooter) return this.fourItems;
    return [
      { key: 'home', icon: 'qv-home', label: translate('Home') },
      { key: 'specials', icon: 'qv-specials', label: retailerNameReplacement(translate('Specials')) },
      { key: 'departments', icon: 'qv-list', label: translate('All Products') },
      { key: 'my-list', icon: 'qv-icons-recent-purchases-home', label: translate('My Lists') },
      this.isNative
        ? this.scanner
        : { key: 'cart', icon: 'qv-cart', label: translate('cart'), badge: this.cart.total.lines },
    ];
  }

  private get configuredItems(): Item[] | undefined {
    const { isEnable, appNavigationHeader, shortcuts, total = 0 } = this.navigation.mobileNavbarConfig;
    if (!isEnable?.appNavigationHeader || !appNavigationHeader || !shortcuts) return undefined;
    return appNavigationHeader
      .flatMap(({ shortcutTo }) => shortcuts[shortcutTo] ?? [])
      .slice(0, total)
      .map((shortcut, i) => ({ shortcut, isRound: total === 5 && i === 2 }))
      .filter(({ shortcut }) => shortcut.isEnabled === true)
      .map(({ shortcut, isRound }) => ({ ...this.renderItemFooter(shortcut), isRound }));
  }

  /**
   * Converts a configured shortcut to an item of the bar. In a browser, the scanner's item opens the cart instead. The
   * retailer may have configured another text and picture for this (`additionalField`).
   */
  private renderItemFooter(shortcut: Shortcut): Item {
    const scans = shortcut.shortcutTo === 'scanner-cart';
    const shown = (!this.isNative && scans && shortcut.additionalField) || shortcut;
    const key = shown === shortcut ? shortcut.shortcutTo : 'cart';
    const look = key === this.markedIcon ? 'selected' : 'unselected';
    return {
      key,
      label: name(shown.displayName),
      picture: name(shown.iconSvg?.[look]),
      color: this.navigation.mobileNavbarConfig.colors?.[look],
      badge: { cart: this.cart.total.lines, coupons: this.navigation.numberOfCoupons }[key],
      scans: scans && this.isNative,
    };
  }
}
