import { toStoredAddress } from '../../areas/address-form/fields';
import type { SlotQuery } from '../../areas/delivery-times';
import { DELIVERY_CHOICES } from '../../areas/enums';
import type { AreaTimes, ShippingOption, SlotDay, TimeSlot } from '../../areas/types';
import { CHECKOUT_METHODS } from '../../areas/enums';
import { PAYMENT_METHODS, type PaymentMethodName } from '../../payments/methods';
import type { GiftCardRedemption, OrderPayment, PaymentDetails } from '../../payments/types';
import { STEPS } from '../step-order';
import { findChosenSlot } from '../times/slots';
import type { OrderDraft } from '../order-draft';
import type { AddressDetails, BranchArea, TimesDetails } from '../types';
import type { ExternalCheckoutData } from './external-checkout';

type Options = NonNullable<NonNullable<ExternalCheckoutData['request']>['options']>;

const DAY = 86_400_000;

/**
 * Returns the day from which to request slots. This is the Sunday with which the week of the delivery begins, or today
 * if that Sunday has passed. If the delivery was to be on a day in the past, returns that day.
 */
export function startOfSlotWeek(deliveryTimeDate?: string | Date, now = new Date()): SlotQuery['startDate'] {
  const today = now.setUTCHours(0, 0, 0, 0);
  const day = deliveryTimeDate ? new Date(deliveryTimeDate) : new Date(today);
  day.setUTCHours(0, 0, 0, 0);
  while (day.getUTCDay() && day.getTime() > today) day.setTime(day.getTime() - DAY);
  return day.toISOString();
}

/**
 * Returns the checkout as it was when the shopper left it to pay. It continues at the payment step, or at the times
 * step if the slot is no longer available.
 */
export function resumedCheckout(options: Options, area: AreaTimes): Partial<OrderDraft> {
  const timesDetails = timesOf(options, { area, times: area.timesObject?.times });
  return {
    method: CHECKOUT_METHODS.BY_DELIVERY_TYPE[area.deliveryTypeId],
    substitutePreference: options.substitutePreferences,
    receiptOption: options.receiptOption,
    leaveByTheDoor: options.leaveByTheDoor,
    addressDetails: addressOf(options),
    mobilePhone: options.phoneNumberObject,
    paymentDetails: paymentOf(options),
    timesDetails,
    state: timesDetails.deliveryDay ? STEPS.PAYMENT : STEPS.TIMES,
  };
}

function addressOf({ address, phoneNumber, friendlyName, geoCoordinates, externalPlaceId }: Options): AddressDetails {
  return {
    ...(address && { addressId: address.id, ...toStoredAddress(address) }),
    ...{ phone: phoneNumber, friendlyName, externalPlaceId, ...geoCoordinates },
  };
}

/** The payment methods whose `token` is a text that the shopper has typed, with the field for that text. */
const TYPED: Partial<Record<PaymentMethodName, keyof PaymentDetails>> = {
  [PAYMENT_METHODS.NAMES.STORE_CREDIT]: 'storeCredit',
  [PAYMENT_METHODS.NAMES.ORGANIZATION]: 'orderNumber',
};

function paymentOf({ payments = [], payment, invitePromotion }: Options): PaymentDetails {
  // Gift cards and vouchers, which pay a part of the order, come before the main payment.
  const main = payments.find(({ isMain }) => isMain) ?? payments[0] ?? payment;
  if (!main) return {};
  const { methodId, paymentsNumber, cvv, authNum, creditCardId, isLoyalty, billingAgreement, token } = main;
  const paymentMethod = PAYMENT_METHODS.NAME_BY_ID[methodId];
  // Leaves out loyalty points, because the shopper's account says whether they are redeemed.
  const parts = payments.filter(each => each !== main && each.methodId !== PAYMENT_METHODS.IDS.LOYALTY_POINTS);
  return {
    ...{ paymentMethod, paymentsNumber, cvv, authNum, invitePromotion },
    ...(creditCardId && { creditCard: { id: creditCardId, isLoyalty, lastFourDigits: '' } }),
    ...(billingAgreement && { paypalAccount: { id: 0, email: '', billingAgreement } }),
    ...(token && { [TYPED[paymentMethod] ?? 'paymentToken']: token }),
    giftCards: Object.fromEntries(parts.map(part => [part.methodId, giftCardOf(part)])),
  };
}

const giftCardOf = ({
  methodId,
  amount = 0,
  token,
  lastFourDigits,
  cvv,
  queryTransId,
}: OrderPayment): GiftCardRedemption => ({
  ...{ methodId, amount, token, lastFourDigits, cvv, queryTransId },
  cardNumber: lastFourDigits,
  paymentsNumber: 1,
});

function timesOf(options: Options, branchArea: BranchArea): TimesDetails {
  const { comments, asapPreference: asap, deliveryTimeId: id, deliveryTimeDate: date } = options;
  const { shippingCarrierCode: carrierCode, shippingServiceCode: serviceCode } = options;
  if (serviceCode) {
    const isChosen = (way: ShippingOption) => way.carrierCode === carrierCode && way.serviceCode === serviceCode;
    const deliveryDay = branchArea.times?.shipping?.findLast(isChosen);
    return { branchArea, comments, deliveryChoice: DELIVERY_CHOICES.SHIPPING, deliveryDay };
  }
  const wanted = { deliveryDay: { date } as SlotDay, deliveryTime: { id } as TimeSlot };
  const again = findChosenSlot(wanted, branchArea);
  return {
    branchArea,
    comments,
    asap,
    deliveryChoice: DELIVERY_CHOICES.LOCAL_DELIVERY,
    shippingCarrierCode: carrierCode,
    ...again,
    isTimeGone: !!id && !again.deliveryTime,
  };
}
