import { CurrencyPipe, RoundCurrencyPipe } from './currency';
import { ImagePipe, TranslateImagePipe } from './image';
import { InnerUrlPipe } from './inner-url';
import { InterpolatePipe } from './interpolate';
import { NamePipe, TitlePipe } from './name';
import { TranslatePipe } from './translate';
import { TrustHtmlPipe } from './trust-html';
import { CreditCardNamePipe, RetailerNameReplacementPipe } from './words';

/**
 * The pipes for texts, prices and pictures, for a component's `imports: [FILTERS]`. The build keeps only those that its
 * template uses:
 *
 *     {{ 'Add to cart' | translate }}  {{ product.names | name: 'short' }}  {{ sum | currency }}
 *
 * Code calls the functions of the same names, such as `translate('OK')` from './translate'. They read the language and
 * currency from `Config` by themselves, so they need no `inject()`.
 */
export const FILTERS = [
  TranslatePipe,
  NamePipe,
  TitlePipe,
  CurrencyPipe,
  RoundCurrencyPipe,
  ImagePipe,
  TranslateImagePipe,
  InterpolatePipe,
  InnerUrlPipe,
  TrustHtmlPipe,
  RetailerNameReplacementPipe,
  CreditCardNamePipe,
] as const;
