import { translate } from '../frame/filters/translate';
import { setLiveAlert } from '../frame/live-alert';
import { cartLineQuantity, productName } from '../product/filters';
import type { NewLine } from './types';

/** Returns the name of a line for screen readers. */
export const lineName = ({ product, isCase }: NewLine): string => productName(product, isCase) || product.name || '';

/** Announces a line to screen readers: its name, the `change` that has happened to it, and its quantity now. */
export function announceQuantity(line: NewLine, change = ''): void {
  const { quantity, soldBy } = line;
  const amount = quantity ? [translate('quantity'), cartLineQuantity(line, quantity, soldBy)] : [translate('Removed')];
  const name = lineName(line);
  if (name) setLiveAlert([name, change, ...amount].filter(Boolean).join(' '));
}
