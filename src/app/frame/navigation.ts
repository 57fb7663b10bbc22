import { Injectable, inject } from '@angular/core';
import type { Culture } from '../translations/languages';
import { Config } from './config/config';
import { tryParseJson } from './json';
import { onDevice } from './kept';
import { Root } from './root';

type ByCulture = Partial<Record<Culture, string>>;

/** A button that the retailer designed for the header or the bottom bar. */
export interface Shortcut {
  shortcutTo: string;
  isEnabled?: boolean;
  iconSvg?: { selected?: ByCulture; unselected?: ByCulture };
  displayName?: ByCulture;
  /** The button to show instead in a browser, if this one opens the scanner. */
  additionalField?: Shortcut;
}

/** The retailer's settings for the header and the bottom bar. */
export interface NavbarSettings {
  lastUpdated?: string | number;
  isEnable?: { appHeader?: boolean; appNavigationHeader?: boolean };
  isContactUsEnabled?: boolean;
  shortcuts?: Partial<Record<string, Shortcut>>;
  /** The bottom bar's buttons in order, `total` at most. */
  appNavigationHeader?: { shortcutTo: string }[];
  total?: number;
  colors?: { selected?: string; unselected?: string };
}

const MOBILE_NAVBAR_STORAGE_KEY = 'mobileNavbarSettings';

/** State that the header, the side menu and the bottom bar share. */
@Injectable({ providedIn: 'root' })
export class Navigation {
  private readonly config = inject(Config);
  private readonly root = inject(Root);

  /**
   * At the start, these are the settings of the last visit, so that the bars don't change while the shop is loading.
   */
  mobileNavbarConfig = tryParseJson<NavbarSettings>(onDevice.getItem(MOBILE_NAVBAR_STORAGE_KEY), {});
  /** The number of the shopper's personal coupons. Undefined if it isn't known. */
  numberOfCoupons?: number;
  sideNavIsOpen = false;

  constructor() {
    void this.config.waitForInit().then(() => {
      this.updateNavbarSettings();
      if (this.mobileNavbarConfig.isEnable?.appHeader) this.root.bodyClass.newNavBarHeader = 'new-navbar-header';
    });
  }

  private updateNavbarSettings(): void {
    const text = this.config.retailer?.mobileNavbarSettings;
    const fetched = text ? tryParseJson<NavbarSettings | undefined>(text, undefined) : {};
    const isKnown = onDevice.getItem(MOBILE_NAVBAR_STORAGE_KEY) !== null;
    if (!fetched || (isKnown && fetched.lastUpdated === this.mobileNavbarConfig.lastUpdated)) return;
    this.mobileNavbarConfig = fetched;
    onDevice.setItem(MOBILE_NAVBAR_STORAGE_KEY, JSON.stringify(fetched));
  }
}
