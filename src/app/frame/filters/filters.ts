import { QvUnitsPipe } from '../../product/units/amount';
import { QvDynamicUnitsPricePipe, QvUnitsPricePipe } from '../../product/units/unit-price';
import { CurrencyPipe, RoundCurrencyPipe } from './currency';
import { ImagePipe, ProductImagePipe, ProductImagesPipe, TranslateImagePipe } from './image';
import { InnerUrlPipe } from './inner-url';
import { InterpolatePipe } from './interpolate';
import { NamePipe, TitlePipe } from './name';
import {
  CartLineQuantityPipe,
  ProductNamePipe,
  ProductWeightPipe,
  RegularPricePipe,
  SalePricePipe,
  UnitNamesPipe,
} from '../../product/filters';
import { TranslatePipe } from './translate';
import { TrustHtmlPipe } from './trust-html';
import { CreditCardNamePipe, RetailerNameReplacementPipe } from './words';

/**
 * All display filters, for a component's `imports: [FILTERS]`; the build keeps only those that a template uses:
 *
 *     {{ 'Add to cart' | translate }}  {{ product.names | name: 'short' }}  {{ product | salePrice | currency }}
 *
 * Code calls the functions of the same names, such as `translate('OK')` from './translate'. They take their language
 * and currency from `Config` by themselves, so they need no `inject()`.
 */
export const FILTERS = [
  TranslatePipe,
  NamePipe,
  TitlePipe,
  CurrencyPipe,
  RoundCurrencyPipe,
  RegularPricePipe,
  SalePricePipe,
  ProductNamePipe,
  ProductWeightPipe,
  CartLineQuantityPipe,
  UnitNamesPipe,
  ImagePipe,
  ProductImagePipe,
  ProductImagesPipe,
  TranslateImagePipe,
  InterpolatePipe,
  InnerUrlPipe,
  TrustHtmlPipe,
  RetailerNameReplacementPipe,
  CreditCardNamePipe,
  QvUnitsPipe,
  QvUnitsPricePipe,
  QvDynamicUnitsPricePipe,
] as const;
