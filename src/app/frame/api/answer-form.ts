/** Names of fields that contain a date or a time. */
const DATE =
  /^(date(OfBirth)?|start|end|from(Display)?|to|time(Placed|Range))$|^(new|shippingTime)(From|To)|[a-z](Date|Expiration|(Approval|Effective)Time)$/;

/** Names of fields that contain a text. It may consist of digits, such as a zip code with a leading zero. */
const TEXT =
  /^(short|long|subject|city|street|text\d|entry|apartment)$|^(?!is).*(names?|title|text|description|comments?|address|phone|houseNum|(phone|building|account|card|auth)Num(ber)?|(bar|zip|area|country|building)code|token|credential|digits|reference|(local|personal|foreign|place|payer|app|trans|session|loyaltycard|campaign_)id)$/i;

/**
 * Names of fields that contain a number, such as an id, a quantity or a price. Some lists of ids have a name that
 * doesn't end in "Ids", such as `productTags`.
 */
const NUMBER =
  /(^u?i|I)ds?$|^(type|itemsCount|paymentsNumber|pointrequirement|preCheckoutTime(From|To)|(price|weight)IncludeTare|remainingredemptions|unitResolution|weight)$|([sS]tatus|[tT]otal|Gifts(Potential)?|[pP]oints|[qQ]uantity|[pP]rice|[aA]mount|[tT]ax|Fee|Cost|Charged?|Saved|Units|WeightDeposit|[bB]alance(Updated)?|Limit|Sum|Tags|Promotions|Departments)$/;

/**
 * Lists that a back end may leave out of its response if they are empty. The key is the name of the object that has the
 * list. `'tickets[]': ['comments']` means that each object in the list `tickets` has a list `comments`. For the
 * response itself, the key is the last word of the request's URL.
 */
const LISTS: Partial<Record<string, string[]>> = {
  'address_components[]': ['types'],
  'addressComponents[]': ['types'],
  'groups[]': ['ingredients', 'steps'],
  'localDelivery[]': ['times'],
  'permanentViewFilterGroups[]': ['productTags'],
  'productProperties[]': ['values'],
  'results[]': ['address_components'],
  'tickets[]': ['comments'],
  address: ['results'],
  areas: ['areas'],
  cart: ['lines'],
  cities: ['cities'],
  configuration: ['branches'],
  coupons: ['coupons', 'tags', 'categories'],
  customer: ['tickets'],
  groups: ['permanentViewFilterGroups'],
  'home-page-components': ['components'],
  'product-tags': ['productTags'],
  products: ['products'],
  recipes: ['groups'],
  retailers: ['branches'],
  shopLists: ['shopLists', 'items'],
  'smart-list': ['items'],
  specials: ['specials'],
  streets: ['streets'],
  suggest: ['options'],
  tree: ['categories'],
};

/** Caches the function that converts a field, by the field's name. */
const forms = new Map<string, (value: unknown) => unknown>();

function converterFor(name: string) {
  let form = forms.get(name);
  if (!form) {
    form = DATE.test(name)
      ? toIsoDate
      : TEXT.test(name)
        ? numberToText
        : NUMBER.test(name)
          ? parseNumber
          : value => value;
    forms.set(name, form);
  }
  return form;
}

/**
 * Converts the values in a response to the types that the app expects, because back ends write them differently. The
 * type depends on the name of the field. Null becomes undefined, and so do invalid dates. Missing lists become empty
 * ones (see `LISTS`). Changes the response in place.
 */
export function normalizeFields<T>(answer: T, address = ''): T {
  const [, name = ''] = /([a-z][\w-]*)[^a-z]*$/i.exec(address) ?? [];
  return normalizeValue(answer, name) as T;
}

function normalizeValue(value: unknown, name: string, isInList = false): unknown {
  if (value === null) return undefined;
  // Leaves settings as they are. `parseSettings` converts those of the retailer.
  if (typeof value !== 'object' || name === 'settings') return converterFor(name)(value);
  if (Array.isArray(value)) {
    for (let at = 0; at < value.length; at++) value[at] = normalizeValue(value[at], name, true);
    return value;
  }
  const record = value as Record<string, unknown>;
  for (const key in record) {
    // A key that begins with a digit is an id, as in `names: { 2: 'Milk' }`. The type of its value depends on the name
    // of the record instead, here `names`.
    const field = normalizeValue(record[key], key < ':' ? name : key);
    // Sets fields to undefined instead of deleting them, because deleting them would make the objects slower.
    if (field !== record[key]) record[key] = field;
  }
  for (const list of LISTS[isInList ? `${name}[]` : name] ?? []) record[list] ??= [];
  return record;
}

function numberToText(value: unknown): unknown {
  return typeof value === 'number' ? String(value) : value;
}

/**
 * Converts a text to a number. A text with leading zeros or more than 15 digits stays a text, because a number would
 * lose some of its digits.
 */
function parseNumber(value: unknown): unknown {
  return typeof value === 'string' && /^-?(?!0\d)\d{1,15}(\.\d+)?$/.test(value) ? Number(value) : value;
}

/**
 * Converts a date to an ISO text in UTC. A date without a time zone is in the retailer's local time, which the app
 * writes as if it were UTC. The text may also be only a time of day.
 */
function toIsoDate(value: unknown): unknown {
  if (typeof value !== 'string') return value;
  const [text, day = '1970-01-01', time = '00:00', hours, minutes = '00'] = MOMENT.exec(value) ?? [];
  const moment = text ? Date.parse(`${day}T${time}${hours ? `${hours}:${minutes}` : 'Z'}`) : NaN;
  return isNaN(moment) ? undefined : new Date(moment).toISOString();
}

const MOMENT = /^(\d{4}-\d\d-\d\d)?(?:(?:^|[T ])(\d\d:\d\d(?::\d\d(?:\.\d+)?)?)\s?(?:Z|([+-]\d\d):?(\d\d)?)?)?$/;
