import { CurrencyPipe, RoundCurrencyPipe } from './currency';
import { ImagePipe, TranslateImagePipe } from './image';
import { InnerUrlPipe } from './inner-url';
import { InterpolatePipe } from './interpolate';
import { NamePipe, TitlePipe } from './name';
import { PlainTextPipe } from './plain-text';
import { TranslatePipe } from './translate';
import { TrustHtmlPipe } from './trust-html';
import { CreditCardNamePipe, RetailerNameReplacementPipe } from './words';

/**
 * The pipes for texts, prices and pictures, for a component's `imports: [FILTERS]`. The build keeps only those that its
 * template uses:
 *
 *     {{ 'Add to cart' | translate }}  {{ product.names | name: 'short' }}  {{ sum | currency }}
 *
 * For use in code, most of them have a function of the same name, such as `translate('OK')` from './translate'. These
 * functions read the language and currency from `Config` by themselves, so they need no `inject()`.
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
  PlainTextPipe,
  RetailerNameReplacementPipe,
  CreditCardNamePipe,
] as const;
