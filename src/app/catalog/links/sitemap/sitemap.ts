import { Component, inject, input } from '@angular/core';
import { AnchorUISref, StateService, UISref } from '@uirouter/angular';
import { ORGANIZATION_TYPES } from '../../../account/enums';
import { Session } from '../../../account/session';
import { User } from '../../../account/user';
import { Loyalty } from '../../../loyalty/loyalty';
import { Config } from '../../../frame/config/config';
import { FILTERS } from '../../../frame/filters/filters';
import { name } from '../../../frame/filters/name';
import { translate } from '../../../frame/filters/translate';
import { retailerNameReplacement } from '../../../frame/filters/words';
import { quietly } from '../../../frame/quietly';
import { Root } from '../../../frame/root';
import { isInternalUrl } from '../../../frame/routing/links';
import { PageTitle } from '../../../frame/widgets/page-title';
import type { Category, CategoryTree } from '../../categories/category';
import { Offers } from '../../specials/offers';

interface Page {
  text: string;
  href: string;
}

/**
 * The screen "Sitemap". It links to the main screens that this shopper can use, to the retailer's own pages, and to the
 * categories.
 */
@Component({
  selector: 'qv-sitemap',
  imports: [AnchorUISref, FILTERS, PageTitle, UISref],
  templateUrl: './sitemap.html',
  styleUrl: './sitemap.scss',
})
export class SitemapCtrl {
  private readonly config = inject(Config);
  private readonly loyalty = inject(Loyalty);
  private readonly session = inject(Session);
  private readonly state = inject(StateService);
  private readonly user = inject(User);
  readonly tree = input.required<CategoryTree>();
  private hasSpecials = false;

  constructor() {
    inject(Root).title = 'Sitemap';
    quietly(
      inject(Offers)
        .getFirstSpecials()
        .then(({ length }) => (this.hasSpecials = !!length)),
    );
    if (this.isLoggedIn) void this.user.refresh();
  }

  protected categoryName({ names, name: single }: Category): string {
    return name(names) || (single ? translate(single) : '');
  }

  private get isLoggedIn(): boolean {
    return !!this.session.getUserLoginData();
  }

  protected get availablePages(): Page[] {
    const { retailer } = this.config;
    if (!retailer) return [];
    const { settings, loyaltyClubDriver: driver, branches } = retailer;
    const { isLoggedIn } = this;
    const { organization, loyaltyClubCardId } = this.user.settings;
    const isObligo = isLoggedIn && organization?.organizationType === ORGANIZATION_TYPES.OBLIGO;
    const card = isLoggedIn && loyaltyClubCardId;
    const club = card ? `${translate('Membership number')} ${card}` : 'Loyalty Club';
    const all: [isShown: unknown, text: string, state: string][] = [
      [true, 'Home', 'app.home'],
      [this.hasSpecials, retailerNameReplacement(translate('Specials')), 'app.specials'],
      [!this.hasSpecials, 'Lists', 'app.recentPurchases'],
      [settings.aboutUsText, 'About us', 'app.about'],
      [settings.contactUsText, 'Contact Details', 'app.retailer.contact-details'],
      [settings.agreementText, 'Terms & Conditions', 'app.terms-and-conditions'],
      [settings.privacyText, 'Privacy Policy', 'app.policies'],
      [!settings.isHiddenCrmActive, 'Contact Us', 'app.retailer.contactUs'],
      [true, 'More links', 'app.toolbar'],
      [true, branches.length > 1 ? 'menu_stores_info' : 'menu_store_info', 'app.retailer.information'],
      [isLoggedIn, 'Account', 'app.account'],
      [driver?.isActive && !isObligo, club, this.loyalty.clubPage],
      [isLoggedIn && settings.discountClubActive && !isObligo, 'Employee Discount', 'app.specialDiscount'],
      [isLoggedIn && settings.enablePersonalizedCoupons, 'My Coupons', 'app.myCoupons'],
      [isLoggedIn && retailer.isSmartListDisplayEnabled, 'My products', 'app.smartList'],
      [isLoggedIn, 'Previous orders', 'app.ordersHistory'],
      [isLoggedIn, 'My Shopping Lists', 'app.myShoppingLists'],
    ];
    const shown = all.filter(([isShown]) => isShown).map(([, text, state]) => ({ text, href: this.href(state) }));
    return [...shown, ...this.customPages];
  }

  /** The retailer's own links and web pages. */
  private get customPages(): Page[] {
    const { toolbar = [], publishedWebPages = [] } = this.config.retailer!;
    return [
      ...toolbar.map(({ id: linkId, name: text, url }) => ({
        text,
        href: url && isInternalUrl(url) ? url : this.href('app.links', { linkId }),
      })),
      ...publishedWebPages.map(({ id, name: text }) => ({ text, href: this.href('app.webPage', { id }) })),
    ];
  }

  private href(state: string, params?: object): string {
    return this.state.href(state, params, { inherit: false })!;
  }
}
