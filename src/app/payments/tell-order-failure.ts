import { alertFailure } from '../frame/api/tell-failure';
import type { MDesign } from '../frame/dialogs/m-design';
import type { Events } from '../frame/events';
import { translate } from '../frame/filters/translate';
import type { OrderFailure } from './failures';
import { showPaymentErrorDialog } from './payment-errors';

/**
 * Tells the shopper why an order wasn't placed or changed. If a payment has failed, shows the reason that came with the
 * response, if there is one.
 */
export async function showOrderFailure(design: MDesign, events: Events, failure: OrderFailure): Promise<void> {
  const { response } = failure;
  const { xErrorCode, details } = response ?? {};
  if (response?.paymentError) return showPaymentErrorDialog(design, response);
  if (!xErrorCode || !details) return alertFailure(events, failure);
  const { title, explanation = '', instructions = '' } = details;
  const content = [explanation, instructions, `${translate('Error code', ':')} ${xErrorCode}`];
  await design.alert({ title, content, buttonText: 'Close' });
}
