import type { DemoOptions } from '../../demo/server.ts';
import { greenBasket, heron } from '../../demo/shops.ts';

/** A sample shop, with another choice of what decides how orders are paid and changed. */
export interface SampleShop {
  name: string;
  /** Cards are stored, not paid with on their provider's page. */
  keepsCards: boolean;
  /** The phone has the app, which can scan. */
  isInApp: boolean;
  /** What the household types to be found at home, and where few products can be picked up. */
  home: string;
  lockers: { id: number; name: string };
  options: DemoOptions;
}

/** Orders can be moved to another time, and the shopper's own cart comes back after the change. */
const PREMIUM_EDIT = 25;

export function chooseShop(random: () => number): SampleShop {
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
        // These only stand in the way.
        minimumOrderPrice: '0',
        shippingTermsPopupEnable: false,
        areLastMinuteRecommendationsEnabled: false,
      },
      retailer: { ...retailer, premiumFeaturesEnabled: [...(isHeron ? [16] : []), ...(canMove ? [PREMIUM_EDIT] : [])] },
    },
  };
}
