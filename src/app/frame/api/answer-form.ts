const words = (text: string): string[] => text.trim().split(/\s+/);

/** Fields that are texts, though some back ends send digits as a number. */
const TEXTS = words(`
  name title text short long description comment comments subject localName firstName lastName friendlyName city
  street text1 text2 addressText fixedAddress houseNumber entry floor apartment buildingCode zipCode long_name
  short_name phone phoneNumber customPhoneNumber areaCode countryCode contactPhone phoneNum personalId localId barcode
  localBarcode token paymentToken lastFourDigits boxRequestReference utm_campaign_id loyaltyCardId foreignId
  externalForeignId storeCreditAccountNumber
`);

/** Ids, amounts and sums, which some send as texts. */
const NUMBERS = words(`
  id orderId userId cartId productId retailerProductId categoryId branchId branchAreaId areaId type typeId statusId
  status branchDeliveryTypeId branchAreaTypeId deliveryTypeId deliveryTimeTypeId editOrderId paymentMethodId
  substituteId originalProductId productPropertyValueId quantity actualQuantity weighableProductUnits itemsCount
  regularPrice totalPrice taxAmount totalAmount totalTax deliveryFee overallCharged amountCharged
  initialCheckoutCharge ebtSnapTaxSaved ebtWeightDeposit preAuthAmount initialAmount originalPrice originalTotalPrice
  priceIncludeTare weightIncludeTare preCheckoutTimeFrom preCheckoutTimeTo deliveryTimePrice deliveryAreaPrice
  deliveryMinimumCost retailerProductPrice balance fsBalance cbBalance fsBalanceUpdated cbBalanceUpdated points
  personalMinOrderLimit creditCustomerRemainingSum
`);

const DATES = words(`
  date startDate endDate couponEndDate activeStartDate activeEndDate start end from to fromDisplay newFrom newTo
  timeRange timePlaced shippingTimeFrom shippingTimeTo shippingTimeFromDisplay dateOfBirth creationDate createdDate
  dbDate policyApprovalTime verificationCodeExpiration loyaltyClubExpiration ActivityDate dataEffectiveTime
`);

/**
 * The lists of records, which may be left out when they are empty: by the field that holds the record, with "[]" when that
 * is a list of them, or by the last word of the address that answers it.
 */
const LISTS: Partial<Record<string, string[]>> = {
  'address_components[]': ['types'],
  'groups[]': ['ingredients', 'steps'],
  'localDelivery[]': ['times'],
  'productProperties[]': ['values'],
  'results[]': ['address_components'],
  'tickets[]': ['comments'],
  address: ['results'],
  areas: ['areas'],
  cart: ['lines'],
  cities: ['cities'],
  coupons: ['coupons', 'tags', 'categories'],
  customer: ['tickets'],
  groups: ['permanentViewFilterGroups'],
  'home-page-components': ['components'],
  'product-tags': ['productTags'],
  products: ['products'],
  recipes: ['groups'],
  shopLists: ['shopLists', 'items'],
  'smart-list': ['items'],
  specials: ['specials'],
  streets: ['streets'],
  suggest: ['options'],
  tree: ['categories'],
};

const FORMS = new Map<string, (value: unknown) => unknown>([
  ...TEXTS.map(name => [name, asText] as const),
  ...NUMBERS.map(name => [name, asNumber] as const),
  ...DATES.map(name => [name, asDate] as const),
]);

/**
 * Gives an answer the form that the app's types name, whichever its back end writes: here, once, so that nothing behind
 * has to ask. Null and a date that can't be read are absent; what stands in no list above stays as it came.
 */
export function inForm<T>(answer: T, address = ''): T {
  const [, name = ''] = /([a-z][\w-]*)[^a-z]*$/i.exec(address) ?? [];
  settle(answer, name);
  return answer;
}

function settle(value: unknown, name: string): void {
  if (!value || typeof value !== 'object') return;
  if (Array.isArray(value)) {
    const inList = `${name}[]`;
    for (const entry of value) settle(entry, inList);
    return;
  }
  const record = value as Record<string, unknown>;
  for (const key in record) {
    const field = record[key];
    // Under an id stands what the whole is called.
    if (field && typeof field === 'object') settle(field, key < ':' ? name : key);
    // Deleted fields would make a slow record of each product.
    else if (field === null) record[key] = undefined;
    else {
      const form = FORMS.get(key);
      if (form) record[key] = form(field);
    }
  }
  for (const list of LISTS[name] ?? []) record[list] ??= [];
}

function asText(value: unknown): unknown {
  return typeof value === 'number' ? String(value) : value;
}

/** Longer ones would lose digits, and a code its zeros in front. */
function asNumber(value: unknown): unknown {
  return typeof value === 'string' && /^-?(?!0\d)\d{1,15}(\.\d+)?$/.test(value) ? Number(value) : value;
}

/** One without a zone is the retailer's wall clock, which is written as UTC. A time of day may stand alone. */
function asDate(value: unknown): unknown {
  if (typeof value !== 'string') return value;
  const [text, day = '1970-01-01', time = '00:00', hours, minutes = '00'] = DATE.exec(value) ?? [];
  const moment = text ? Date.parse(`${day}T${time}${hours ? `${hours}:${minutes}` : 'Z'}`) : NaN;
  return isNaN(moment) ? undefined : new Date(moment).toISOString();
}

const DATE = /^(\d{4}-\d\d-\d\d)?(?:(?:^|[T ])(\d\d:\d\d(?::\d\d(?:\.\d+)?)?)\s?(?:Z|([+-]\d\d):?(\d\d)?)?)?$/;
