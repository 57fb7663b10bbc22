import type { CartLine } from '../cart/types';
import type { Config } from '../frame/config/config';
import type { RetailerSettings } from '../frame/config/types';
import type { MDesign } from '../frame/dialogs/m-design';
import { tryParseJson } from '../frame/json';
import type { Culture } from '../translations/languages';
import type { PaymentDetails } from './types';

type Texts = Partial<Record<Culture, string>>;
type Exclusion = RetailerSettings['giftCardExclusion'];

const MESSAGE: Texts = {
  he: 'לתשומת ליבך: ישנם פריטים ממחלקות מסוימות שאינם ניתנים לרכישה בכרטיס המתנה ויחויבו בכרטיס האשראי שלך.',
  en: 'Please note: There are items from certain departments that cannot be purchased with the gift card and will be charged to your credit card.',
  ar: 'يرجى ملاحظة: هناك عناصر من أقسام معينة لا يمكن شراؤها ببطاقة الهدية وسيتم خصمها من بطاقتك الائتمانية.',
  ru: 'Обратите внимание: некоторые товары из определенных отделов нельзя купить с помощью подарочной карты, и они будут списаны с вашей кредитной карты.',
  es: 'Ten en cuenta: Hay artículos de ciertos departamentos que no se pueden comprar con la tarjeta de regalo y se cargarán a tu tarjeta de crédito.',
};
const CONTINUE: Texts = {
  en: 'Confirm',
  es: 'Confirmar',
  he: 'אשר',
  ru: 'Подтвердить',
  ar: 'تأكيد',
  fr: 'Confirmer',
};
const RETURN: Texts = {
  en: 'Return to shopping list',
  he: 'חזרה לעגלה',
  ru: 'Вернуться в корзину покупок',
  ar: 'العودة إلى سلة التسوق',
  fr: 'Retour au panier d’achats',
  es: 'Volver al carrito de compras',
};

/** What of the cart each way to pay may not pay. */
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

/** A gift card that pays a part of the order may not pay all of it: true goes on, "return-list" means the cart. */
export async function askAboutExclusion(
  { redeemedGiftCardIds = [] }: PaymentDetails,
  { retailer, language: { culture } }: Config,
  design: MDesign,
): Promise<boolean | 'return-list'> {
  const { giftCardExclusion, settings } = retailer!;
  if (!redeemedGiftCardIds.some(id => giftCardExclusion?.items?.[Number(id)])) return true;
  const own = (text: string | undefined, builtIn: Texts) => tryParseJson<Texts>(text, {})[culture] || builtIn[culture]!;
  const inputs = {
    message: giftCardExclusion?.message?.[culture] ?? MESSAGE[culture] ?? MESSAGE.en!,
    continueButton: own(settings.giftCardExclusionButtonContinue, CONTINUE),
    returnButton: own(settings.giftCardExclusionButtonReturn, RETURN),
  };
  const load = () => import('./gift-card-exclusive-message').then(m => m.GiftCardExclusiveMessage);
  const answer = await design.dialog({ load, inputs, clickOutsideToClose: false }).catch(() => false);
  return answer as boolean | 'return-list';
}
