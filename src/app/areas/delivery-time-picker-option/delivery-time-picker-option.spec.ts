import { TestBed } from '@angular/core/testing';
import { Config } from '../../frame/config/config';
import { DELIVERY_TIMES_TYPES } from '../enums';
import type { TimeSlot } from '../types';
import { DeliveryTimePickerOption, TimeOptionContext } from './delivery-time-picker-option';

const { REGULAR, DELIVERY_WITHIN_HOURS, DELIVERY_WITHIN_DAYS, EXPRESS_DELIVERY } = DELIVERY_TIMES_TYPES;
const regular = { type: REGULAR, from: '2026-03-02T08:00:00Z', to: '2026-03-02T10:00:00Z' };
const within = (time: string) => ({ type: DELIVERY_WITHIN_HOURS, timeRange: `1970-01-01T${time}:00Z` });
const delivery = { isDelivery: true };

it.each<[what: string, text: string, slot: Partial<TimeSlot>, global: TimeOptionContext, twoHourLaw?: boolean]>([
  ['a free delivery', '08:00 - 10:00 Free', regular, delivery],
  [
    'a delivery within two hours',
    '08:30 Free Delivery within 2 hours',
    { ...regular, fromDisplay: '2026-03-02T08:30:00Z' },
    delivery,
    true,
  ],
  ['a free pickup', '08:00 - 10:00 Free', regular, {}, true],
  [
    'a delivery for 20',
    '08:00 - 10:00 Cost 20.00',
    regular,
    { branchArea: { id: 1, deliveryTypeId: 1, deliveryAreaPrice: 20 } },
  ],
  [
    'a delivery on a day with one fee for all slots',
    '08:00 - 10:00',
    { ...regular, deliveryFeeForEntireDay: {} },
    delivery,
  ],
  [
    'a delivery with an offer that isn’t translated',
    '08:00 - 10:00 Free Half the fee',
    {
      ...regular,
      deliveryProduct: { branch: { specials: [{ id: 1, description: 'Half the fee', descriptions: { en: '' } }] } },
    },
    { ...delivery, isSpecialShown: () => true },
  ],
  ['a delivery within an hour', 'Express within 1 hour Free', within('01:00'), delivery],
  ['a delivery within three hours', 'Express within 3 hours Free', within('03:00'), delivery],
  ['a delivery within 45 minutes', 'Express within 45 minutes Free', within('00:45'), delivery],
  ['a delivery within an hour and a half', 'Express within 01:30 hours Free', within('01:30'), delivery],
  [
    'an express delivery',
    'Estimated delivery: 45 - 60 minutes Free',
    { type: EXPRESS_DELIVERY, preCheckoutTimeFrom: 45, preCheckoutTimeTo: 60 },
    delivery,
  ],
  [
    'a pickup within three days',
    'Pickup within 3 days* We will contact you in order to schedule the delivery hours * Business days Free',
    { type: DELIVERY_WITHIN_DAYS, daysRange: 3 },
    {},
  ],
])('shows %s as "%s"', (_, text, slot, global, twoHourLaw = false) => {
  const config = { retailer: { twoHourLaw }, language: { culture: 'en' } };
  TestBed.configureTestingModule({ providers: [{ provide: Config, useValue: config }] });
  const fixture = TestBed.createComponent(DeliveryTimePickerOption);
  fixture.componentRef.setInput('slot', { id: 1, ...slot });
  fixture.componentRef.setInput('global', global);
  fixture.componentRef.setInput('mobileExpressDelivery', { isActive: true });
  fixture.detectChanges();
  const parts = [...fixture.nativeElement.children].map(each => each.textContent.replace(/\s+/g, ' ').trim());
  expect(parts.join(' ')).toBe(text);
});
