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

/** Of a checkout, or of an order that is placed. */
type Way = CheckoutMethod | DeliveryType;

/** Whether some order that comes this way can be paid so. */
const offersMethod = ({ retailer }: Config, wanted: PaymentMethodName, way: Way): boolean =>
  !!retailer?.checkoutPaymentMethods?.some(
    ({ name, branchDeliveryTypeId: type }) =>
      name === wanted && (type === way || CHECKOUT_METHODS.BY_DELIVERY_TYPE[type] === way),
  );

/** Cards are kept and chosen before the order is placed; else their page comes then. */
export const isRememberCardsMode = (config: Config, chosen: ChosenArea, way: Way): boolean =>
  !offersMethod(config, CREDIT_CARD, way) ||
  chosen.getBranchSettings().creditCardMode === CREDIT_CARD_MODES.REMEMBER_CARDS;

/** The card's page is its provider's own: the back end places or updates the order as soon as the card is charged there. */
export const isOrderedOnPage = ({ retailer }: Config, chosen: ChosenArea): boolean =>
  !!(chosen.branch?.creditCardSupportsExternalPaymentFlow ?? retailer?.creditCardSupportsExternalPaymentFlow) &&
  chosen.getBranchSettings().creditCardMode !== CREDIT_CARD_MODES.REMEMBER_CARDS;

/** A stored card may have to be proved on a page of its own when it pays. */
export const isCardProvedOnPayment = (chosen: ChosenArea): boolean =>
  !!chosen.getBranchSettings().creditCard3DSModes?.map(Number).includes(CREDIT_CARD_3DS_MODES.ON_PAYMENT);

/**
 * The shopper has a card of the club's and doesn't pay with it, which costs the club's discounts. Who buys on credit had
 * no choice, and keeps them.
 */
export const isNonLoyaltyCardWarning = (
  { paymentMethod, creditCard }: PaymentDetails = {},
  { creditCards }: UserSettings,
): boolean =>
  !!creditCards?.some(({ isLoyalty }) => isLoyalty) &&
  paymentMethod !== CUSTOMER_CREDIT &&
  !(paymentMethod === CREDIT_CARD && creditCard?.isLoyalty);

/** The ways to pay an order of that delivery type: cards first, then EBT, then the others as the retailer has them. */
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

/** Those that also pay the change of a placed order: vouchers pay only a part. */
export const methodsForChange = (methods: CheckoutPaymentMethod[]): CheckoutPaymentMethod[] =>
  methods.filter(({ name }) => !isVoucher(name));

/** What pays a part of the order beside the chosen way. */
export const partialMethods = (methods: CheckoutPaymentMethod[]): CheckoutPaymentMethod[] =>
  methods
    .filter(({ isPrimary }) => !isPrimary)
    .map(each => (each.paymentMethodId === NOFSHONIT ? { ...each, isCvvRequired: true } : { ...each }));
