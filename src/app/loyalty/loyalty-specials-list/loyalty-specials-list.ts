import { Component, OnInit, inject, input } from '@angular/core';
import { HomeBlock } from '../../catalog/home/home-block';
import type { HomePageComponent } from '../../catalog/home/home-component';
import { OfferPages } from '../../catalog/lists/offer-pages';
import { PagesEnd } from '../../catalog/lists/pages-end/pages-end';
import type { SearchFilters } from '../../catalog/lists/search-params';
import { Offers } from '../../catalog/specials/offers';
import { SpecialList } from '../../catalog/specials/special-list/special-list';
import { Config } from '../../frame/config/config';
import { getTextByLangAndReplaceParams } from '../../frame/filters/retailer-text';
import { translate } from '../../frame/filters/translate';
import { retailerNameReplacement } from '../../frame/filters/words';
import type { Culture } from '../../translations/languages';
import { QV_HOME_PAGE_COMPONENT_TYPES } from '../../product/enums';

/** The component of a club's premium page that contains the specials. */
export interface SpecialsCarousel {
  content?: { isTitleTextOn?: boolean; titleText?: Partial<Record<Culture, string>>; titleColor?: string };
}

const PAGE = 10;

/** The specials for members of loyalty clubs. They are shown as a list or, on a club's premium page, as a carousel. */
@Component({
  selector: 'loyalty-specials-list',
  imports: [HomeBlock, PagesEnd, SpecialList],
  template: `
    @if (strip) {
      <home-block [component]="strip" [filters]="filters" [position]="0" [source]="source" />
    } @else {
      <h2>{{ heading }}</h2>
      <special-list
        [specials]="pages.items"
        [isLoading]="pages.loading"
        [isEndShown]="!!config.retailer?.showSaleExperations"
        [source]="source"
      />
      <pages-end [pages]="pages" />
    }
  `,
  styles: `
    :host {
      display: block;
    }

    h2 {
      padding: var(--s4) var(--s3) var(--s3);

      &::first-letter {
        text-transform: uppercase;
      }
    }

    special-list {
      padding-inline: var(--s3);
    }
  `,
})
export class LoyaltySpecialsListCtrl implements OnInit {
  protected readonly config = inject(Config);
  private readonly offers = inject(Offers);
  /** The name of the club that the screen shows. */
  readonly clubName = input<string>();
  readonly component = input<SpecialsCarousel>();

  protected readonly source = 'Loyalty Club';
  protected readonly filters: SearchFilters = { must: { exists: ['loyaltyClubsIds'] } };
  protected readonly pages = new OfferPages(async from =>
    this.offers.getOffers(
      await this.offers.prepareSearchParams({ size: PAGE, from, filters: structuredClone(this.filters) }),
      { ownLoading: true },
    ),
  );
  protected strip?: HomePageComponent;

  ngOnInit(): void {
    const component = this.component();
    if (!component) return void this.pages.start();
    const { isTitleTextOn, titleText, titleColor } = component.content ?? {};
    const { config } = this;
    this.strip = {
      typeId: QV_HOME_PAGE_COMPONENT_TYPES.SPECIALS_CAROUSEL,
      mainColor: titleColor,
      get names() {
        const title = getTextByLangAndReplaceParams(titleText, 'Loyalty members enjoy the variety of promotions');
        return isTitleTextOn ? { [config.language.id]: { title } } : {};
      },
    };
  }

  protected get heading(): string {
    if ((this.config.retailer?.loyaltyClubDrivers?.length ?? 0) > 1) {
      return retailerNameReplacement(translate('Our clubs specials'));
    }
    const club = this.clubName() || translate('membership_club');
    return retailerNameReplacement(translate('{clubname} Special Deals')).replace('{clubname}', () => club);
  }
}
