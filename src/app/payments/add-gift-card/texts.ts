import type { Config } from '../../frame/config/config';
import { tryParseJson } from '../../frame/json';
import type { Culture } from '../../translations/languages';

type ByCulture<T> = Partial<Record<Culture, T>>;

/** The retailer's own texts and pictures for one kind of gift card. */
interface GiftCardTexts {
  giftCardCover?: string;
  checkBalanceText?: string;
  showTooltip?: boolean;
  tooltipText?: string;
  giftCardEntryInstructionsTooltipImg?: string;
  showLegalText?: boolean;
  legalText?: string;
  additionalURLLink?: string;
  urlLinkText?: string;
  seeMoreBtnText?: string;
  showLessBtnText?: string;
  importantInfoAfterEntry?: string;
}

/** Legal texts with more characters are shortened until the shopper taps "See more". */
const SHORT = 70;

export function shortenLegalText(text: string): { short: string; isLong: boolean } {
  return { short: text.length > SHORT ? `${text.slice(0, SHORT)}...` : text, isLong: text.length >= SHORT };
}

/** Returns the retailer's texts for the gift card dialog. The title and the explanation have default texts. */
export function giftCardTexts({ language, retailer, retailerCulture }: Config) {
  const settings = retailer!.settings;
  const own = tryParseJson<ByCulture<{ popupTitle?: string; config?: Record<number, GiftCardTexts> }>>(
    settings.giftCardDisplay,
    {},
  )[language.culture];
  const checkout = tryParseJson<ByCulture<{ popupTitle?: string; cardNumberEntryExplanation?: string }>>(
    settings.checkoutDisplaySettings,
    {},
  );
  const accessible = tryParseJson<Record<number, Record<number, string>>>(settings.giftCardAccessibilities, {});
  const generalText = (field: 'popupTitle' | 'cardNumberEntryExplanation') =>
    checkout[language.culture]?.[field] || checkout[retailerCulture as Culture]?.[field];
  return {
    title: own?.popupTitle || generalText('popupTitle') || 'Choose GIFT CARD/S',
    explanation: generalText('cardNumberEntryExplanation') || 'Please enter the card number to check the balance',
    of: (id: number): GiftCardTexts => own?.config?.[id] ?? {},
    label: (id: number): string | undefined => accessible[id]?.[language.id],
    withPictures: settings.isShowImagesGiftCards,
  };
}
