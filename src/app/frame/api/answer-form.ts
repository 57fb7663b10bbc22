/** By its name a field is a date, */
const DATE =
  /^(date(OfBirth)?|start|end|from(Display)?|to|time(Placed|Range))$|^(new|shippingTime)(From|To)|[a-z](Date|Expiration|(Approval|Effective)Time)$/;

/** or a text, which may be digits with a zero in front, */
const TEXT =
  /^(short|long|subject|city|street|text\d|entry|floor|apartment)$|^(?!is).*(names?|title|text|description|comments?|address|phone|(phone|house|building|account|card|auth)Num(ber)?|(bar|zip|area|country|building)code|token|credential|digits|reference|(local|personal|foreign|place|payer|app|trans|session|loyaltycard|campaign_)id)$/i;

/** or a number: an id, an amount, a sum. Some lists of ids are called after what they name. */
const NUMBER =
  /(^u?i|I)ds?$|^(type|itemsCount|paymentsNumber|preCheckoutTime(From|To)|(price|weight)IncludeTare)$|([sS]tatus|[pP]oints|[qQ]uantity|[pP]rice|[aA]mount|[tT]ax|Fee|Cost|Charged?|Saved|Units|WeightDeposit|[bB]alance(Updated)?|Limit|Sum|Tags|Promotions|Departments)$/;

/**
 * The lists of records, which may be left out when they are empty: behind the field that holds the record, with "[]" when
 * that is a list of them, or behind the last word of the address that answers it.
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

/** By the names that have come so far. */
const forms = new Map<string, (value: unknown) => unknown>();

function formOf(name: string) {
  let form = forms.get(name);
  if (!form) {
    form = DATE.test(name) ? asDate : TEXT.test(name) ? asText : NUMBER.test(name) ? asNumber : value => value;
    forms.set(name, form);
  }
  return form;
}

/**
 * Gives an answer the form that the app's types name, whichever its back end writes: here, once, so that nothing behind
 * has to ask. Null and a date that can't be read are absent; a field whose name says nothing stays as it came.
 */
export function inForm<T>(answer: T, address = ''): T {
  const [, name = ''] = /([a-z][\w-]*)[^a-z]*$/i.exec(address) ?? [];
  return formed(answer, name) as T;
}

function formed(value: unknown, name: string, isInList = false): unknown {
  if (value === null) return undefined;
  // The retailer's settings are texts, whatever they are called.
  if (typeof value !== 'object' || name === 'settings') return formOf(name)(value);
  if (Array.isArray(value)) {
    for (let at = 0; at < value.length; at++) value[at] = formed(value[at], name, true);
    return value;
  }
  const record = value as Record<string, unknown>;
  for (const key in record) {
    // Under an id stands what the whole is called.
    const field = formed(record[key], key < ':' ? name : key);
    // Deleted fields would make a slow record of each product.
    if (field !== record[key]) record[key] = field;
  }
  for (const list of LISTS[isInList ? `${name}[]` : name] ?? []) record[list] ??= [];
  return record;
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
  const [text, day = '1970-01-01', time = '00:00', hours, minutes = '00'] = MOMENT.exec(value) ?? [];
  const moment = text ? Date.parse(`${day}T${time}${hours ? `${hours}:${minutes}` : 'Z'}`) : NaN;
  return isNaN(moment) ? undefined : new Date(moment).toISOString();
}

const MOMENT = /^(\d{4}-\d\d-\d\d)?(?:(?:^|[T ])(\d\d:\d\d(?::\d\d(?:\.\d+)?)?)\s?(?:Z|([+-]\d\d):?(\d\d)?)?)?$/;
