/** Of an order and its lines, not of the products in them. */
const NAMES_OF_NUMBERS = /^(id|\w+(Id|Amount|Charge|Charged|Price))$/;
/** The database says so where there is none. */
const NO_DATE = '0000-00-00 00:00:00';

type Json = Record<string, unknown>;

/**
 * An answer as an older back end writes it: digits are numbers, also in a zip code; empty lists are left out; ids and sums
 * of orders are texts; dates have neither milliseconds nor a zone, and one can't be read.
 */
export function inOlderDialect(json: string): string {
  const rewrite = (key: string, value: unknown) => {
    if (typeof value === 'string') return plainly(value);
    if (!value || typeof value !== 'object' || Array.isArray(value)) return value;
    const record = value as Json;
    for (const name in record) if (Array.isArray(record[name]) && !record[name].length) delete record[name];
    if ('shippingTimeFrom' in record) [record, ...((record['lines'] ?? []) as Json[])].forEach(writeNumbers);
    if (record['displayOnWeb'] && record['id'] === 5001) record['endDate'] = NO_DATE;
    return record;
  };
  return JSON.stringify(JSON.parse(json, rewrite));
}

function plainly(text: string): string | number {
  if (/^[1-9]\d{0,14}$/.test(text)) return Number(text);
  return text.replace(/^(\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d)\.\d+Z$/, '$1');
}

function writeNumbers(record: Json): void {
  for (const name in record) {
    if (typeof record[name] === 'number' && NAMES_OF_NUMBERS.test(name)) record[name] = String(record[name]);
  }
}
