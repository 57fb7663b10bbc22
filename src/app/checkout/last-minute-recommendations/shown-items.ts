import { DELIVERY_TYPES, type DeliveryType } from '../../areas/enums';
import { LAST_MINUTE_RECOMMENDATIONS } from '../enums';
import type { Recommendations } from './last-minute-recommendations';

const { TIP_DONATION, COUPONS } = LAST_MINUTE_RECOMMENDATIONS.SECTIONS_TYPES;

type Items = NonNullable<NonNullable<Recommendations['data']>[number]>;

/**
 * Returns the types and items of the active sections that aren't empty. For an order that isn't delivered, leaves out
 * tips if the retailer has set that.
 */
export function shownItems({ settings, data = {} }: Recommendations, deliveryType?: DeliveryType): [number, Items][] {
  const isDelivered = deliveryType === DELIVERY_TYPES.DELIVERY || deliveryType === DELIVERY_TYPES.EXPRESS_DELIVERY;
  const isWithoutTips = !isDelivered && settings.config.hideTipsCarouselOnPickUp === 'true';
  const tips = (isWithoutTips && data[TIP_DONATION]) || [];
  const active = settings.sections?.filter(({ isActive }) => isActive).map(({ sectionType }) => sectionType);
  return (active ?? Object.keys(data).map(Number)).flatMap((type): [number, Items][] => {
    const items = data[type] ?? [];
    const shown = type === COUPONS ? items : items.filter(({ id }) => !tips.some(tip => tip.id === id));
    return shown.length ? [[type, shown]] : [];
  });
}
