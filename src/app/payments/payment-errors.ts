import type { MDesign } from '../frame/dialogs/m-design';
import { translate } from '../frame/filters/translate';
import { EnLanguage } from '../translations/languages';
import refusals from '../translations/refusals-en.json';

// Adds the English texts for refused payments. They are loaded together with the code for payments, so that the app
// starts faster.
Object.assign(EnLanguage.translations, refusals.translations);

interface PaymentError {
  errorCode?: string | number;
  error?: string;
  message?: string;
}

/** Shows an alert about a payment that has failed, or a card that couldn't be added. */
export function showPaymentErrorDialog(design: MDesign, { errorCode, error, message }: PaymentError): Promise<void> {
  const reason = errorCode ? undefined : error || message;
  const advice = 'Please check your credit card details or contact your credit card provider';
  const content = reason ? [`${translate('Error received', ':')} ${reason}`, advice] : advice;
  return design.alert({ title: 'Payment error', content });
}
