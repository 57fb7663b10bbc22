import { Component, booleanAttribute, inject, input } from '@angular/core';
import { ANALYTICS_CURRENCY } from '../../frame/enums';
import type { Product } from '../product';
import { Config } from '../../frame/config/config';
import { FILTERS } from '../../frame/filters/filters';
import { name } from '../../frame/filters/name';
import { translate } from '../../frame/filters/translate';
import { adjustTax, unitNames } from '../filters';
import { QvIcon } from '../../frame/icons/icon';
import { normalizePrice, qvDynamicUnitsPrice, qvUnitsPrice } from '../units/unit-price';
import { showBottleDepositDisclaimer } from '../bottle-deposit-disclaimer';
import { isShowOriginalPriceEnabled } from '../running-specials';

/** The price of a product: the sale price, the regular price, and the price for an amount such as 100 grams. */
@Component({
  selector: 'qv-price',
  imports: [FILTERS, QvIcon],
  templateUrl: './price.html',
  styleUrl: './price.scss',
  host: { itemprop: 'offers', itemscope: '', itemtype: 'https://schema.org/Offer' },
})
export class QvPrice {
  protected readonly config = inject(Config);
  /** Price of one unit, one case or one weight unit. */
  readonly price = input.required<number>();
  readonly salePrice = input<number>();
  /** Whether `price` is a sale price, and is shown without the regular one. */
  readonly isSaleAlone = input(false);
  readonly product = input<Product>();
  /** Whether the prices are for one weight unit. The unit is then shown. */
  readonly showMeasure = input(false, { transform: booleanAttribute });
  /** Whether to say that `price` is for one unit. */
  readonly showUnits = input(false, { transform: booleanAttribute });
  /** How many units the visible price is for, if the product is sold by the pack. */
  readonly packQuantity = input<number>();
  readonly showNormalizePrice = input(false, { transform: booleanAttribute });
  /**
   * Whether the price includes the deposit, even if the retailer's other prices don't. The shopper can then open an
   * explanation.
   */
  readonly showDisclaimerOnCartPages = input(false, { transform: booleanAttribute });
  protected readonly currencyCode = ANALYTICS_CURRENCY[qv.mobileData.currencySymbol];

  protected readonly explainDeposit = showBottleDepositDisclaimer;

  protected get shown() {
    const [price, sale, product] = [this.price(), this.salePrice() || 0, this.product()];
    const weightUnit = name(this.config.defaultWeightUnitNames);
    // Shows the price of a small amount, usually 100 grams, for products that are weighed in small steps. The price of
    // a case isn't for one weight unit, so it stays as it is.
    const isFine = this.showMeasure() && !!product?.isWeighable && (product.unitResolution ?? 1) <= 0.1;
    const small = isFine ? normalizePrice(price, 1, weightUnit) : undefined;
    if (!small) return { price, sale, measure: weightUnit };
    const measure = `${small.normalizer} ${name(small.names)}`;
    return { price: small.price, sale: (sale * small.price) / price, measure };
  }

  /**
   * Returns the price of the whole pack. The retailer's own pack price includes deposits, so it isn't used if prices
   * are shown without them.
   */
  protected pack(price: number): number {
    const { branch = {} } = this.product() ?? {};
    const { packPrice, linkedProductPrice } = branch;
    const count = this.packQuantity();
    const isWithoutDeposit =
      this.config.retailer?.settings.showPriceWithoutBottleDeposit && !this.showDisclaimerOnCartPages();
    return count && packPrice && !(isWithoutDeposit && linkedProductPrice)
      ? adjustTax(packPrice, branch)
      : price * (count || 1);
  }

  /**
   * The price for an amount such as 100 grams, or an empty text. It is usually calculated from the sale price, if there
   * is one. If it is calculated from the regular price instead, the text says so.
   */
  protected get unitPrice(): string {
    const product = this.product();
    const { shouldNormalizePrice, settings } = this.config.retailer ?? {};
    const ownUnit = product?.unitOfNormalization;
    if (settings?.isFlexibleUnitNormalization && ownUnit) {
      return qvDynamicUnitsPrice(product.unitPrice, name(typeof ownUnit === 'string' ? ownUnit : ownUnit.names));
    }
    if (!product?.weight || !shouldNormalizePrice || !this.showNormalizePrice() || this.showMeasure()) return '';
    const pieces = (product.numberOfItems || 1) * ((product.isCaseMode && product.branch?.case?.items) || 1);
    const price = this.pack(this.price()) / (this.packQuantity() || 1);
    const sale = this.salePrice();
    const isUsual = !!sale && isShowOriginalPriceEnabled();
    const text = qvUnitsPrice(
      isUsual ? price : sale || price,
      product.weight * pieces,
      name(unitNames(product)),
      undefined,
      settings?.displayedPriceMeasureNormalizer,
      settings?.measureMetersForLengthUnit,
    );
    return text && isUsual ? `${translate('Regular price', ':')} ${text}` : text;
  }
}
