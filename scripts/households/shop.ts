import type { DemoOptions } from '../../demo/server.ts';
import { greenBasket, heron } from '../../demo/shops.ts';

/** A sample shop with random settings for how orders are paid and edited. */
export interface SampleShop {
  name: string;
  /** Whether the shop stores credit cards. If not, each payment opens the page of the payment provider. */
  keepsCards: boolean;
  /** Whether the household's phone uses the phone app. Only there, the simulated shopper can scan barcodes. */
  isInApp: boolean;
  /** What the shopper types to find the household's area, and the pickup point that accepts only a few products. */
  home: string;
  lockers: { id: number; name: string };
  options: DemoOptions;
}

/** The premium feature that lets shoppers move an order to another slot. Without it, an edit clears their own cart. */
const PREMIUM_EDIT = 25;

export function createRandomShop(random: () => number): SampleShop {
  const [isHeron, canMove, paysChanges, asksCvv, keepsCards] = [0.5, 0.5, 0.4, 0.3, 0.6].map(
    chance => random() < chance,
  );
  const { settings, retailer, ...base } = isHeron ? heron : greenBasket;
  const name = [
    isHeron ? 'Heron Market' : 'Green Basket',
    canMove && `feature ${PREMIUM_EDIT}`,
    paysChanges && 'changes paid at once',
    asksCvv && 'CVV for changes',
    !keepsCards && 'one-time cards',
  ];
  return {
    name: name.filter(Boolean).join(', '),
    keepsCards,
    isInApp: !isHeron,
    home: isHeron ? '48104' : 'Tel Aviv',
    lockers: isHeron ? { id: 105, name: 'Liberty St' } : { id: 106, name: 'lockers' },
    options: {
      ...base,
      settings: {
        ...settings,
        paymentOnUpdateOrder: paysChanges,
        cvvUpdateConfirm: asksCvv,
        creditCardMode: keepsCards ? 'TOKEN' : 'ONE_TIME',
        changeTimeSlot: greenBasket.settings?.['changeTimeSlot'],
        // These settings would only open dialogs or prevent small orders.
        minimumOrderPrice: '0',
        shippingTermsPopupEnable: false,
        areLastMinuteRecommendationsEnabled: false,
      },
      retailer: { ...retailer, premiumFeaturesEnabled: [...(isHeron ? [16] : []), ...(canMove ? [PREMIUM_EDIT] : [])] },
    },
  };
}
