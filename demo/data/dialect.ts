type Json = Record<string, unknown>;
type Rewrite = (key: string, value: unknown) => unknown;

export type Dialect = 'text-ids' | 'number-digits' | 'no-empty-lists' | 'older';

const ID = /(^i|I)d$/;
/** Of an order and its lines, not of the products in them. */
const NAMES_OF_NUMBERS = /^(id|\w+(Id|Amount|Charge|Charged|Price))$/;
/** The database says so where there is none. */
const NO_DATE = '0000-00-00 00:00:00';

/** How back ends write the same answer, each field after those within it. */
export const dialects: Record<Dialect, Rewrite> = {
  'text-ids': (key, value) => {
    if (/(Ids|Tags)$/.test(key) && Array.isArray(value)) return value.map(numberToText);
    return ID.test(key) ? numberToText(value) : value;
  },
  'number-digits': (_, value) =>
    typeof value === 'string' && /^(0|[1-9]\d{0,14})$/.test(value) ? Number(value) : value,
  /** Neither are fields that are null. */
  'no-empty-lists': (_, value) => {
    if (!isRecord(value)) return value;
    for (const name in value) if (value[name] === null || isEmptyList(value[name])) delete value[name];
    return value;
  },
  /**
   * An older back end: digits are numbers, also in a zip code; empty lists are left out; ids and sums of orders are texts;
   * dates have neither milliseconds nor a zone, and one can't be read.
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
};

export const inDialect = (json: string, dialect: Dialect): string =>
  JSON.stringify(JSON.parse(json, dialects[dialect]));

const isRecord = (value: unknown): value is Json => !!value && typeof value === 'object' && !Array.isArray(value);
const isEmptyList = (value: unknown) => Array.isArray(value) && !value.length;
const numberToText = (value: unknown) => (typeof value === 'number' ? String(value) : value);

function writeNumbers(record: Json): void {
  for (const name in record) if (NAMES_OF_NUMBERS.test(name)) record[name] = numberToText(record[name]);
}
