type Json = Record<string, unknown>;
type Rewrite = (key: string, value: unknown) => unknown;

export type Dialect = 'text-ids' | 'number-digits' | 'no-empty-lists' | 'older' | 'sparse';

const ID = /(^i|I)d$/;
/** Fields that may contain numbers as text in orders and their lines, but not in the products of the lines. */
const NAMES_OF_NUMBERS = /^(id|\w+(Id|Amount|Charge|Charged|Price))$/;
/**
 * Switches that are on if they are missing, and the slots of an area that delivers itself. The name of the record that
 * contains them comes first.
 */
const NEVER_MISSING =
  /^(branch|organization)\.is(Active|Visible)$|\.(isTaxable|isCouponActive|haveAvailableDeliverySlots|localDelivery)$/;
/** What some databases return for a missing date. */
const NO_DATE = '0000-00-00 00:00:00';

/**
 * Functions that rewrite a response in the format of another back end. They are called for every field, and for inner
 * fields first.
 */
export const dialects: Record<Dialect, Rewrite> = {
  'text-ids': (key, value) => {
    if (/(Ids|Tags)$/.test(key) && Array.isArray(value)) return value.map(numberToText);
    return ID.test(key) ? numberToText(value) : value;
  },
  'number-digits': (_, value) =>
    typeof value === 'string' && /^(0|[1-9]\d{0,14})$/.test(value) ? Number(value) : value,
  /** Also leaves out fields that are null. */
  'no-empty-lists': (_, value) => {
    if (!isRecord(value)) return value;
    for (const name in value) if (value[name] === null || isEmptyList(value[name])) delete value[name];
    return value;
  },
  /**
   * An older back end. Texts that consist of digits become numbers, even zip codes. Empty lists and fields that are
   * null are left out. The ids and sums of orders are texts. Dates have neither milliseconds nor a time zone, and one
   * special ends at an invalid date.
   */
  older: (key, value) => {
    if (typeof value === 'string') {
      const text = value.replace(/^(\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d)\.\d+Z$/, '$1');
      return dialects['number-digits'](key, text);
    }
    if (!isRecord(value)) return value;
    dialects['no-empty-lists'](key, value);
    if ('shippingTimeFrom' in value) [value, ...((value['lines'] ?? []) as Json[])].forEach(writeNumbers);
    if (value['displayOnWeb'] && value['id'] === 5001) value['endDate'] = NO_DATE;
    return value;
  },
  /** Leaves out all fields that are false, null or empty, unless they would mean something else if they were missing. */
  sparse: (key, value) => {
    if (!isRecord(value)) return value;
    for (const name in value) if (isNothing(value[name]) && !NEVER_MISSING.test(`${key}.${name}`)) delete value[name];
    return value;
  },
};

export const inDialect = (json: string, dialect: Dialect): string =>
  JSON.stringify(JSON.parse(json, dialects[dialect]));

const isRecord = (value: unknown): value is Json => !!value && typeof value === 'object' && !Array.isArray(value);
const isEmptyList = (value: unknown) => Array.isArray(value) && !value.length;
const isNothing = (value: unknown) =>
  value === false || value === null || value === '' || (typeof value === 'object' && !Object.keys(value).length);
const numberToText = (value: unknown) => (typeof value === 'number' ? String(value) : value);

function writeNumbers(record: Json): void {
  for (const name in record) if (NAMES_OF_NUMBERS.test(name)) record[name] = numberToText(record[name]);
}
