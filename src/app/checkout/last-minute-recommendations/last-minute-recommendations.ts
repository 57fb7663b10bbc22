import { Component, ElementRef, OnInit, inject, input } from '@angular/core';
import { ChosenArea } from '../../areas/chosen-area';
import { fullName } from '../../account/full-name';
import { User } from '../../account/user';
import { Cart } from '../../cart/cart';
import { includedFeeKey, priceWithFee } from '../../cart/shown-price';
import { ProductList } from '../../catalog/lists/product-list/product-list';
import { SpecialList } from '../../catalog/specials/special-list/special-list';
import { Config } from '../../frame/config/config';
import type { ByLanguage } from '../../frame/config/settings';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../frame/filters/filters';
import { image } from '../../frame/filters/image';
import { IMAGES_PATHS } from '../../frame/images';
import { translate } from '../../frame/filters/translate';
import { quietly } from '../../frame/quietly';
import type { Product } from '../../product/product';
import { isUnitsWeighable } from '../../product/sale-unit';
import type { Special } from '../../product/special';
import { Loyalty } from '../../loyalty/loyalty';
import { CouponTile } from '../../loyalty/coupon-tile';
import type { UserCoupon } from '../../loyalty/types';
import { LAST_MINUTE_RECOMMENDATIONS } from '../enums';
import { setCashbackClub, applyPointsBalance } from '../../payments/cashback';
import type { PaymentDetails } from '../../payments/types';
import { shownItems } from './shown-items';

const { SECTIONS_TYPES, ITEMS_TYPES } = LAST_MINUTE_RECOMMENDATIONS;
const { OFFERS, TIP_DONATION, COUPONS, PRODUCTS_USUALLY, PRODUCTS_COMPLEMENTARY } = SECTIONS_TYPES;

/** What the back end recommends to add to the cart. Each section contains products, specials or coupons. */
export interface Recommendations {
  settings: {
    config: {
      areLastMinuteRecommendationsEnabled?: string;
      hideTipsCarouselOnPickUp?: string;
      isShowTipsCarouselTitle?: string;
      mobileBackgroundImage?: string;
      tableType?: number | string;
    };
    sections?: { sectionType: number; isActive?: boolean; sort?: number }[];
    translations?: ByLanguage<Partial<Record<string, string>>>;
  };
  data?: Record<number, (Product | Special | UserCoupon)[] | undefined>;
}

interface Section {
  type: number;
  title: string;
  /** The index of the first item that isn't shown yet. "Show more" increases it. */
  start: number;
  products?: Product[];
  specials?: Special[];
  coupons?: UserCoupon[];
  length: number;
}

/** A dialog with recommendations before the checkout. Returns true if the shopper goes on to the checkout. */
@Component({
  selector: 'last-minute-recommendations',
  imports: [FILTERS, ProductList, QvDialog, CouponTile, SpecialList],
  templateUrl: './last-minute-recommendations.html',
  styleUrl: './last-minute-recommendations.scss',
})
export class LastMinuteRecommendationsCtrl implements OnInit {
  protected readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  protected readonly config = inject(Config);
  protected readonly dialog = inject(OpenDialog);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly loyalty = inject(Loyalty);
  private readonly user = inject(User);
  readonly recommendations = input.required<Recommendations>();

  protected sections: Section[] = [];
  /** The sections with a button that scrolls to them. */
  protected named: Section[] = [];
  protected points?: { text: string; color?: string; picture?: string };
  protected readonly priceWithFee = priceWithFee;

  ngOnInit(): void {
    const items = shownItems(this.recommendations(), this.chosen.getBranchArea()?.deliveryTypeId);
    this.sections = items.map(([type, each]) => this.toSection(type, each));
    this.named = this.sections.filter(({ type }) => type !== TIP_DONATION);
    quietly(this.preparePointsNote());
  }

  /** Prepares the note about the loyalty points that the shopper can use for this order. */
  private async preparePointsNote(): Promise<void> {
    const { config, loyalty } = this;
    const details: PaymentDetails = {};
    setCashbackClub(details, config, loyalty);
    const { activeCashbackLoyalty: club, userCashbackLoyalty: membership } = details;
    if (!club || !membership || !details.isLoyaltyPackageEnabled) return;
    applyPointsBalance(details, await loyalty.getUserCashbackPoints(membership.id));
    if (!membership.points || details.percentsPointsOutOfMin) return;
    const { cashbackRedemptionComponent: redeemed, pointsAccumulationComponent: gained } =
      club.loyaltyPages?.lmsPage ?? {};
    const component = membership.redeemedPointsAmount ? redeemed : gained;
    if (!component?.isActive) return;
    const { textNames, textColor: color } = component;
    const builtIn = membership.redeemedPointsAmount
      ? 'The reward you have redeemed will be added automatically at discount'
      : 'Your accumulated reward points will be added automatically at checkout';
    const text =
      textNames?.[config.language.culture] || textNames?.[config.retailerLanguage.culture] || translate(builtIn);
    const picture =
      club.banners?.[membership.redeemedPointsAmount ? 'mobileLmsFirstComponent' : 'mobileLmsSecondComponent'];
    this.points = { text, color, picture };
  }

  protected get includedFeeText(): string | undefined {
    return includedFeeKey(this.config, this.chosen, this.cart);
  }

  protected get headline(): string {
    const { firstName = '' } = this.user.settings;
    const own = this.retailerTexts['pageHeadline'];
    if (!own) {
      const text = translate('last_minute_recommendations_headline');
      return firstName
        ? `${firstName}${translate(',')} ${text}`
        : text.replace(/\p{L}/u, letter => letter.toUpperCase());
    }
    return own
      .replaceAll('{first_name}', () => firstName)
      .replaceAll('{full_name}', () => fullName(this.user.settings));
  }

  protected get picture(): string {
    const { mobileBackgroundImage } = this.recommendations().settings.config;
    return mobileBackgroundImage ? image(mobileBackgroundImage) : IMAGES_PATHS.CART_POSTER;
  }

  protected goToSection(type: number): void {
    this.element.querySelector(`#section-${type}`)?.scrollIntoView({ behavior: 'smooth', block: 'start' });
  }

  private get retailerTexts(): Partial<Record<string, string>> {
    return this.recommendations().settings.translations?.[this.config.language.id] ?? {};
  }

  private toSection(type: number, items: (Product | Special | UserCoupon)[]): Section {
    const { config } = this.recommendations().settings;
    const areSpecials = Number(config.tableType) === ITEMS_TYPES.SPECIALS;
    const [own, builtIn] = titleKeys(type, areSpecials);
    const isUntitled = type === TIP_DONATION && config.isShowTipsCarouselTitle !== 'true';
    const title = isUntitled
      ? ''
      : this.retailerTexts[own] || translate(`last_minute_recommendations_title_${builtIn}`);
    const isFew = type === TIP_DONATION || type === COUPONS;
    const section: Section = { type, title, start: isFew ? 2 : 3, length: items.length };
    if (type === COUPONS) section.coupons = items as UserCoupon[];
    else if (type === PRODUCTS_COMPLEMENTARY || (type === OFFERS && areSpecials)) {
      section.specials = items as Special[];
      this.cart.getProducts(section.specials.flatMap(({ item }) => item ?? []));
    } else {
      section.products = items as Product[];
      for (const product of section.products) this.setSoldBy(product);
      this.cart.getProductsWithReplacements(section.products);
    }
    return section;
  }

  /** Sets whether the product is sold by weight or by unit: as in the cart, or else as it is usually shown. */
  private setSoldBy(product: Product): void {
    product.soldBy = undefined;
    if (!isUnitsWeighable(product)) return;
    const line = this.cart.getLines().findLast(each => each.product.id === product.id);
    product.soldBy = line ? (line.soldBy ?? undefined) : product.productDisplayModeId === 1 ? 'Weight' : 'Unit';
  }
}

/**
 * Returns two keys for the title of a section: `own` for the retailer's text, and `builtIn` for the app's text, which
 * is used if the retailer has none.
 */
function titleKeys(type: number, areSpecials: boolean): [own: string, builtIn: string] {
  if (type === OFFERS) {
    return areSpecials ? ['titleSpecialsOffers', 'specials_offers'] : ['titleProductsOffers', 'products_offers'];
  }
  const titles: Record<number, [string, string]> = {
    [TIP_DONATION]: ['titleTipDonation', 'tip_donation'],
    [COUPONS]: ['titleCoupons', 'coupons'],
    [PRODUCTS_USUALLY]: ['titleProductsUsually', 'products_usually'],
    [PRODUCTS_COMPLEMENTARY]: ['titleProductsComplementary', 'products_complementary'],
  };
  return titles[type];
}
