import { DELIVERY_TYPES } from '../../areas/enums';
import { LAST_MINUTE_RECOMMENDATIONS } from '../enums';
import type { Recommendations } from './last-minute-recommendations';
import { shownItems } from './shown-items';

const { DELIVERY, PICKUP } = DELIVERY_TYPES;
const { OFFERS, TIP_DONATION, COUPONS } = LAST_MINUTE_RECOMMENDATIONS.SECTIONS_TYPES;

it.each([
  [
    'offer a tip if the order is for delivery',
    DELIVERY,
    [OFFERS, TIP_DONATION],
    [
      [OFFERS, [7, 8]],
      [TIP_DONATION, [7]],
    ],
  ],
  ['offer no tip if the shopper picks up the order', PICKUP, [OFFERS, TIP_DONATION], [[OFFERS, [8]]]],
  ['are empty if the shopper picks up the order, and there is only a tip to offer', PICKUP, [TIP_DONATION], []],
  ['leave out empty sections', DELIVERY, [COUPONS], []],
])('last-minute recommendations %s', (_, deliveryType, types, expected) => {
  const recommendations = {
    settings: {
      config: { hideTipsCarouselOnPickUp: 'true' },
      sections: types.map(sectionType => ({ sectionType, isActive: true })),
    },
    data: { [OFFERS]: [{ id: 7 }, { id: 8 }], [TIP_DONATION]: [{ id: 7 }], [COUPONS]: [] },
  } as unknown as Recommendations;
  const ids = shownItems(recommendations, deliveryType).map(([type, items]) => [type, items.map(({ id }) => id)]);
  expect(ids).toEqual(expected);
});
