import type { ChosenArea } from '../areas/chosen-area';
import type { DeliveryType } from '../areas/enums';
import { ORGANIZATION_TYPES } from '../account/enums';
import type { UserSettings } from '../account/types';
import type { Config } from '../frame/config/config';
import { CHECKOUT_METHODS, CheckoutMethod } from '../areas/enums';
import { CREDIT_CARD_3DS_MODES, CREDIT_CARD_MODES } from './enums';
import { PAYMENT_METHODS, PaymentMethodName } from './methods';
import type { CheckoutPaymentMethod, PaymentDetails } from './types';
import { isVoucher } from './voucher';

const { CREDIT_CARD, CUSTOMER_CREDIT, EBT, ORGANIZATION } = PAYMENT_METHODS.NAMES;
const { NOFSHONIT } = PAYMENT_METHODS.IDS;

/** How an order is delivered: the method of a checkout, or the delivery type of a placed order. */
type Way = CheckoutMethod | DeliveryType;

/** Whether the retailer offers the payment method `wanted` for orders that are delivered this way. */
const offersMethod = ({ retailer }: Config, wanted: PaymentMethodName, way: Way): boolean =>
  !!retailer?.checkoutPaymentMethods?.some(
    ({ name, branchDeliveryTypeId: type }) =>
      name === wanted && (type === way || CHECKOUT_METHODS.BY_DELIVERY_TYPE[type] === way),
  );

/**
 * Whether shoppers store their credit cards, and choose one before they place the order. Otherwise, they enter a card
 * on its payment page when they place the order. Also true if credit cards aren't offered.
 */
export const isRememberCardsMode = (config: Config, chosen: ChosenArea, way: Way): boolean =>
  !offersMethod(config, CREDIT_CARD, way) ||
  chosen.getBranchSettings().creditCardMode === CREDIT_CARD_MODES.REMEMBER_CARDS;

/**
 * Whether shoppers enter credit cards on a page of the card's provider. In that case, the back end places or changes
 * the order by itself as soon as the card is charged.
 */
export const isOrderPlacedOnPage = ({ retailer }: Config, chosen: ChosenArea): boolean =>
  !!(chosen.branch?.creditCardSupportsExternalPaymentFlow ?? retailer?.creditCardSupportsExternalPaymentFlow) &&
  chosen.getBranchSettings().creditCardMode !== CREDIT_CARD_MODES.REMEMBER_CARDS;

/** Whether shoppers may have to confirm a payment by stored card on a separate page (3-D Secure). */
export const mayNeedCardConfirmation = (chosen: ChosenArea): boolean =>
  !!chosen.getBranchSettings().creditCard3DSModes?.map(Number).includes(CREDIT_CARD_3DS_MODES.ON_PAYMENT);

/**
 * Whether the shopper loses the loyalty club's discounts, because they have a credit card of the club, but don't pay
 * with it. Shoppers who buy on the retailer's credit have no choice, so they keep the discounts.
 */
export const isNonLoyaltyCardWarning = (
  { paymentMethod, creditCard }: PaymentDetails = {},
  { creditCards }: UserSettings,
): boolean =>
  !!creditCards?.some(({ isLoyalty }) => isLoyalty) &&
  paymentMethod !== CUSTOMER_CREDIT &&
  !(paymentMethod === CREDIT_CARD && creditCard?.isLoyalty);

/**
 * Returns the payment methods for orders of a delivery type: credit cards first, then EBT, then the others in the
 * retailer's order. Members of most organisations can only pay through their organisation.
 */
export function offeredMethods(
  { retailer }: Config,
  deliveryType: DeliveryType,
  { organization }: UserSettings,
): CheckoutPaymentMethod[] {
  if (organization && organization.organizationType !== ORGANIZATION_TYPES.NO_OBLIGO) {
    return [{ name: ORGANIZATION, branchDeliveryTypeId: deliveryType }];
  }
  const fitting = retailer?.checkoutPaymentMethods?.filter(each => each.branchDeliveryTypeId === deliveryType) ?? [];
  const first = [CREDIT_CARD, EBT].flatMap(name => fitting.findLast(each => each.name === name) ?? []);
  return [...first, ...fitting.filter(({ name }) => name !== CREDIT_CARD && name !== EBT)];
}

/** Returns the methods that can pay for the change of a placed order: all except vouchers. */
export const methodsForChange = (methods: CheckoutPaymentMethod[]): CheckoutPaymentMethod[] =>
  methods.filter(({ name }) => !isVoucher(name));

/** Returns the methods that can pay a part of the order in addition to the main method, such as gift cards. */
export const partialMethods = (methods: CheckoutPaymentMethod[]): CheckoutPaymentMethod[] =>
  methods
    .filter(({ isPrimary }) => !isPrimary)
    .map(each => (each.paymentMethodId === NOFSHONIT ? { ...each, isCvvRequired: true } : { ...each }));
