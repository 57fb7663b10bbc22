import type { ChosenArea } from '../../areas/chosen-area';
import type { Cart } from '../../cart/cart';
import { isActiveProductLine } from '../../cart/line';
import { translate } from '../../frame/filters/translate';
import type { BranchArea, ValidationResult } from '../types';

/** Returns a message if the cart contains more products than the area accepts. */
export function findItemsLimitProblem(
  chosen: BranchArea | undefined,
  { branch }: Pick<ChosenArea, 'branch'>,
  { lines }: Pick<Cart, 'lines'>,
): ValidationResult | undefined {
  const { name, deliveryItemsLimit: limit } = branch?.areas?.find(({ id }) => id === chosen?.area.id) ?? {};
  if (!limit || Object.values(lines).filter(isActiveProductLine).length <= limit) return undefined;
  const most = translate('Limited to {deliveryItemsLimit} products', limit).replace('{deliveryItemsLimit}', `${limit}`);
  const advice = translate('Your cart has more: take some out, or choose another place');
  return { msg: `${name}: ${most}. ${advice}.` };
}
