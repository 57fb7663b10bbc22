import { translate } from '../frame/filters/translate';
import { setLiveAlert } from '../frame/live-alert';
import { cartLineQuantity, productName } from '../product/filters';
import type { NewLine } from './types';

/** What a line is called where nobody sees it. */
export const lineName = ({ product, isCase }: NewLine): string => productName(product, isCase) || product.name || '';

/** Tells a screen reader how much there is of a line by now, after what has become of it. */
export function sayAmount(line: NewLine, change = ''): void {
  const { quantity, soldBy } = line;
  const amount = quantity ? [translate('quantity'), cartLineQuantity(line, quantity, soldBy)] : [translate('Removed')];
  const name = lineName(line);
  if (name) setLiveAlert([name, change, ...amount].filter(Boolean).join(' '));
}
