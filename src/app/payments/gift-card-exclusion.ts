import type { CartLine } from '../cart/types';
import type { Config } from '../frame/config/config';
import type { RetailerSettings } from '../frame/config/types';
import type { MDesign } from '../frame/dialogs/m-design';
import { translate } from '../frame/filters/translate';
import { tryParseJson } from '../frame/json';
import type { Culture } from '../translations/languages';
import { redeemedGiftCardIds } from './gift-cards';
import type { PaymentDetails } from './types';

type Texts = Partial<Record<Culture, string>>;
type Exclusion = RetailerSettings['giftCardExclusion'];

const MESSAGE =
  'Please note: There are items from certain departments that cannot be purchased with the gift card and will be charged to your credit card.';

/** Returns the price of the products in the cart that a gift card can't pay, by the id of its payment method. */
export function excludedSums(lines: CartLine[], exclusion: Exclusion): Record<number, number> {
  const sums = Object.entries(exclusion?.items ?? {}).map(([methodId, items = []]) => {
    const isExcluded = ({ product: { family } }: CartLine) =>
      items.some(
        ({ id, familyId }) =>
          family?.categories?.some(category => category.id === id) && (!familyId || familyId === family.id),
      );
    const sum = (all: number, line: CartLine) => all + Math.abs(line.finalPriceWithTax);
    return [methodId, lines.filter(isExcluded).reduce(sum, 0)];
  });
  return Object.fromEntries(sums);
}

/**
 * If the shopper has redeemed a gift card that can't pay for some departments, tells them so. Returns true to continue,
 * "return-list" to go back to the cart, or false if they have closed the dialog.
 */
export async function askAboutExclusion(
  details: PaymentDetails,
  { retailer, language: { culture } }: Config,
  design: MDesign,
): Promise<boolean | 'return-list'> {
  const { giftCardExclusion, settings } = retailer!;
  if (!redeemedGiftCardIds(details).some(id => giftCardExclusion?.items?.[Number(id)])) return true;
  const ownText = (text: string | undefined, builtIn: string) =>
    tryParseJson<Texts>(text, {})[culture] || translate(builtIn);
  const inputs = {
    message: giftCardExclusion?.message?.[culture] || translate(MESSAGE),
    continueButton: ownText(settings.giftCardExclusionButtonContinue, 'Confirm'),
    returnButton: ownText(settings.giftCardExclusionButtonReturn, 'Return to shopping list'),
  };
  const load = () => import('./gift-card-exclusive-message').then(m => m.GiftCardExclusiveMessage);
  const answer = await design.dialog({ load, inputs, clickOutsideToClose: false }).catch(() => false);
  return answer as boolean | 'return-list';
}
