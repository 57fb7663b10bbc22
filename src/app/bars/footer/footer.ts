import { NgTemplateOutlet } from '@angular/common';
import { Component, DestroyRef, Injector, inject } from '@angular/core';
import { AnchorUISref, TransitionService, UIRouterGlobals, UISref } from '@uirouter/angular';
import { Cart } from '../../cart/cart';
import { Offers } from '../../catalog/specials/offers';
import { atLast } from '../../frame/api/at-last';
import { Config } from '../../frame/config/config';
import { Events } from '../../frame/events';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { retailerNameReplacement } from '../../frame/filters/words';
import { Navigation, Shortcut } from '../../frame/navigation';
import { QvIcon } from '../../frame/icons/icon';
import { insist } from '../../frame/later';
import { NativeShellService } from '../../frame/shell/native-shell-service';
import { QvVerticalValueSlider } from '../../frame/widgets/vertical-value-slider';

declare module '../../frame/events' {
  interface AppEvents {
    /** The shopper is home already and wants its top. */
    'footer.home.click': void;
  }
}

interface Item {
  key: string;
  label: string;
  /** The name for screen readers, where the label isn't enough. */
  spoken?: string;
  icon?: string;
  picture?: string;
  color?: string;
  badge?: number;
  /** A button that reads a barcode; the others lead to screens. */
  scans?: boolean;
  /** Stands out in the middle. */
  isRound?: boolean;
}

/** Which item stands for the screen. */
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

/** The bar at the bottom of every screen: the shop's own, or the one that the retailer designed. */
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

  /** The map covers the cart. */
  protected isHide = false;
  private hasSpecials = false;
  private readonly router = inject(UIRouterGlobals);

  constructor() {
    if (this.config.hasFourItemFooter) void this.lookForSpecials();
    // A window that is made wider or narrower gets another one.
    const destroyed = inject(DestroyRef);
    this.events.on('cart.hideCartPage', () => (this.isHide = true), destroyed);
    destroyed.onDestroy(inject(TransitionService).onStart({}, () => void (this.isHide = false)) as () => void);
  }

  /** The item of the screen, or of the one on its way. */
  protected get markedIcon(): string | undefined {
    const { transition, current } = this.router;
    return ICONS[(transition?.to() ?? current).name ?? ''];
  }

  protected get items(): Item[] {
    return this.ownItems ?? this.usualItems;
  }

  /** No department is open where the bar leads. */
  protected readonly params = { level1: null, level2: null };

  protected navigationState({ key }: Item): string {
    return STATES[key] ?? `app.${key}`;
  }

  protected tapped({ key }: Item): void {
    if (key === 'home') this.events.emit('footer.home.click');
  }

  /** Where the shopper is: a product that is found opens above it. */
  protected async scan(): Promise<void> {
    const { BarcodeSearch } = await insist(() => import('./barcode-search'));
    await this.injector.get(BarcodeSearch).scanBarcode();
  }

  private async lookForSpecials(): Promise<void> {
    const specials = await atLast(() => this.offers.getFirstSpecials()).catch(() => []);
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

  private get usualItems(): Item[] {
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

  private get ownItems(): Item[] | undefined {
    const { isEnable, appNavigationHeader, shortcuts, total = 0 } = this.navigation.mobileNavbarConfig;
    if (!isEnable?.appNavigationHeader || !appNavigationHeader || !shortcuts) return undefined;
    return appNavigationHeader
      .flatMap(({ shortcutTo }) => shortcuts[shortcutTo] ?? [])
      .slice(0, total)
      .map((shortcut, i) => ({ shortcut, isRound: total === 5 && i === 2 }))
      .filter(({ shortcut }) => shortcut.isEnabled === true)
      .map(({ shortcut, isRound }) => ({ ...this.renderItemFooter(shortcut), isRound }));
  }

  /** Outside the phone app, which alone has a scanner, its button may be another one. */
  private renderItemFooter(shortcut: Shortcut): Item {
    const scans = shortcut.shortcutTo === 'scanner-cart';
    const shown = (!this.isNative && scans && shortcut.additionalField) || shortcut;
    const key = shown === shortcut ? shortcut.shortcutTo : 'cart';
    const look = key === this.markedIcon ? 'selected' : 'unselected';
    const { culture } = this.config.language;
    return {
      key,
      label: shown.displayName?.[culture] ?? '',
      picture: shown.iconSvg?.[look]?.[culture],
      color: this.navigation.mobileNavbarConfig.colors?.[look],
      badge: { cart: this.cart.total.lines, coupons: this.navigation.numberOfCoupons }[key],
      scans: scans && this.isNative,
    };
  }
}
