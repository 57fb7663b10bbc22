import type { Root } from '../root';
import type { RetailerSettings } from './types';

/** Gives the screens what they show of the retailer. */
export function showRetailer(retailer: RetailerSettings, root: Root): void {
  const { settings } = retailer;
  root.retailerName = settings.appName || retailer.title || retailer.name;
  root.metaTitle = retailer.metaTitle;
  root.defaultDescription = retailer.metaDescription;
  root.defaultKeywords = retailer.keywords;
  root.disclaimer = settings.disclaimer;
  root.coupons = retailer.allowCoupons;
  root.notIncludeSpecials = retailer.notIncludeSpecials;
  root.giftCard = retailer.allowGiftCardsInCheckout;
  root.retailerPhone = retailer.contactPhone;
  root.retailerLogo = retailer.mobileLogoUrl || retailer.logoUrl;
  root.logoAccessibilityText = settings.mobileLogoAccessibilityText;
}
