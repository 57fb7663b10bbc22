import type { MDesign } from '../frame/dialogs/m-design';
import { translate } from '../frame/filters/translate';
import { EnLanguage } from '../translations/languages';
import refusals from '../translations/refusals-en.json';

// What banks and their terminals refuse, in plain words: nobody needs these before paying.
Object.assign(EnLanguage.translations, refusals.translations);

interface PaymentError {
  errorCode?: string | number;
  error?: string;
  message?: string;
}

/** Says why a card wasn't charged. */
export function showPaymentErrorDialog(design: MDesign, { errorCode, error, message }: PaymentError): Promise<void> {
  const reason = errorCode ? undefined : error || message;
  const advice = 'Please check your credit card details or contact your credit card provider';
  const content = reason ? [`${translate('Error received', ':')} ${reason}`, advice] : advice;
  return design.alert({ title: 'Payment error', content });
}
