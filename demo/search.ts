import type { Product } from './data/products.ts';
import { tags } from './data/tags.ts';
import { type FormOf, anything, int, list, malformed, maybe, record, table, text } from './forms.ts';

const terms = table(anything);
const tagClause = record({
  should: record({ term: terms, filters: maybe(list(record({ mustNot: record({ term: terms }) }))) }),
});

/** The schema of the filters for a list of products or specials. */
export const filters = record({
  must: maybe(
    record({
      exists: maybe(list(text)),
      missing: maybe(list(text)),
      term: maybe(terms),
      filters: maybe(list(tagClause)),
      lessThan: maybe(terms),
      greaterThan: maybe(terms),
    }),
  ),
  mustNot: maybe(record({ term: maybe(terms), exists: maybe(list(text)) })),
  bool: maybe(record({ should: list(anything) })),
});

/** The schema of a boost, which moves certain products to the top of a list. */
export const boost = record({ sortType: int, topPriority: maybe(text) });

type Filters = FormOf<typeof filters>;
type Entry = [path: string, value: unknown];

/** Returns all values at a path such as "family.categoriesPaths.id". Looks into every entry of the lists on the way. */
function valuesAt(from: unknown, path: string): unknown[] {
  return path
    .replace(/\.raw$/, '')
    .split('.')
    .reduce<unknown[]>((all, name) => flat(all).map(each => (each as Record<string, unknown> | null)?.[name]), [from])
    .flatMap(value => flat([value]))
    .filter(value => value != null);
}

const flat = (values: unknown[]) => values.flat(Infinity);
const exists = (entry: unknown, path: string) => valuesAt(entry, path).length > 0;

/** Whether an entry has the wanted value, or one of several, at a path. A missing boolean counts as false. */
function hasValue(entry: unknown, [path, wanted]: Entry): boolean {
  const values = valuesAt(entry, path);
  if (!values.length && wanted === false) return true;
  return flat([wanted]).some(one => values.some(value => String(value) === String(one)));
}

const isBefore = (entry: unknown, [path, limit]: Entry) =>
  valuesAt(entry, path).some(value => Date.parse(String(value)) < Date.parse(String(limit)));
const isAfter = (entry: unknown, [path, limit]: Entry) =>
  valuesAt(entry, path).some(value => Date.parse(String(value)) > Date.parse(String(limit)));

export function matchesFilters(entry: unknown, { must = {}, mustNot = {}, bool }: Filters = {}): boolean {
  return (
    (must.exists ?? []).every(path => exists(entry, path)) &&
    !(must.missing ?? []).some(path => exists(entry, path)) &&
    Object.entries(must.term ?? {}).every(term => hasValue(entry, term)) &&
    Object.entries(must.lessThan ?? {}).every(limit => isBefore(entry, limit)) &&
    Object.entries(must.greaterThan ?? {}).every(limit => isAfter(entry, limit)) &&
    (must.filters ?? []).every(
      ({ should }) =>
        Object.entries(should.term).some(term => hasValue(entry, term)) &&
        !should.filters?.some(({ mustNot }) => Object.entries(mustNot.term).some(term => hasValue(entry, term))),
    ) &&
    !Object.entries(mustNot.term ?? {}).some(term => hasValue(entry, term)) &&
    !(mustNot.exists ?? []).some(path => exists(entry, path)) &&
    (!bool || bool.should.some(query => matchesQuery(entry, query as Query)))
  );
}

interface Query {
  bool?: { must?: Query | Query[]; must_not?: Query | Query[] };
  exists?: { field: string };
  term?: Record<string, unknown>;
  range?: Record<string, { gt?: string }>;
}

/**
 * Whether an entry matches a query in the search engine's own format. Only the parts that the app uses are supported.
 */
function matchesQuery(entry: unknown, query: Query): boolean {
  const all = (queries: Query | Query[] = []) => [queries].flat();
  if (query.bool) {
    return (
      all(query.bool.must).every(each => matchesQuery(entry, each)) &&
      !all(query.bool.must_not).some(each => matchesQuery(entry, each))
    );
  }
  if (query.exists) return exists(entry, query.exists.field);
  if (query.term) return Object.entries(query.term).every(term => hasValue(entry, term));
  if (query.range) {
    return Object.entries(query.range).every(([path, { gt }]) =>
      isAfter(entry, [path, gt === 'now' ? new Date().toISOString() : gt]),
    );
  }
  throw malformed(`unknown query ${JSON.stringify(query)}`);
}

const normalizeText = (text: string) =>
  text
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[\u0300-\u036f'’"״׳]/g, '');

/** Returns the words of a text, with English plurals turned into singulars. */
const wordsIn = (text: string) =>
  normalizeText(text)
    .split(/[^\p{L}\p{N}%.]+/u)
    .filter(Boolean)
    .map(word => word.replace(/(?<=o)es?$|(?<=[a-z]{2}[^s])s$/, ''));

/** The fields in which a search looks for words, and the points for a match in them. */
const places: [worth: number, ...paths: string[]][] = [
  [4, 'names.1.short', 'names.2.short'],
  [2, 'brand.names.1', 'brand.names.2', 'barcode', 'localBarcode'],
  [1, 'family.categoriesPaths.names.1', 'family.categoriesPaths.names.2'],
];
const known = new WeakMap<Product, (readonly [worth: number, words: string[]])[]>();

function cacheWords(product: Product) {
  const marks = tags.filter(({ id }) => product.productTags.includes(id)).flatMap(tag => Object.values(tag.languages));
  const words = [
    ...places.flatMap(([worth, ...paths]) =>
      paths.flatMap(path => valuesAt(product, path)).map(text => [worth, wordsIn(String(text))] as const),
    ),
    ...marks.map(({ displayName }) => [1, wordsIn(displayName)] as const),
  ];
  known.set(product, words);
  return words;
}

/**
 * Returns how well a product fits a search, or 0 if it doesn't. Whole words count more than beginnings of words. A name
 * that begins with the searched word counts more, too.
 */
export function matchScore(product: Product, query: string): number {
  const words = known.get(product) ?? cacheWords(product);
  const typed = wordsIn(query);
  const scores = typed.map(one =>
    words.reduce((score, [worth, all]) => {
      if (all.includes(one)) return score + worth + 1;
      return all.some(word => word.startsWith(one)) ? score + worth : score;
    }, 0),
  );
  if (!scores.every(Boolean)) return 0;
  const name = [1, 2].map(language => wordsIn(product.names[language].short)).find(([first]) => first === typed[0]);
  const bonus = name ? (name.length === typed.length ? 3 : 1) : 0;
  return scores.reduce((sum, score) => sum + score, 1 + bonus);
}

export type Order = Record<string, string>;

/** Sorts by the values at several paths, each "asc" or "desc". A later path only decides between equal values. */
export function sorted<T>(entries: T[], orders: Order[] = []): T[] {
  const keys = orders.flatMap(order => Object.entries(order));
  return [...entries].sort((a, b) => {
    for (const [path, direction] of keys) {
      const [one, other] = [a, b].map(entry => valuesAt(entry, path)[0] ?? 0) as [number, number];
      if (one !== other) return (one < other ? -1 : 1) * (direction === 'desc' ? -1 : 1);
    }
    return 0;
  });
}

/** Moves the products that the boosts select to the top, those of the first boost before the others. */
export function boosted(
  products: Product[],
  boosts: FormOf<typeof boost>[] = [],
  bought: Record<number, number[]> = {},
): Product[] {
  const selectorOf = ({ sortType, topPriority }: FormOf<typeof boost>) => {
    const ids: number[] = JSON.parse(topPriority || '[]').map((each: { id: number }) => each.id);
    const paths: Record<number, string> = { 2: 'brand.id', 3: 'family.id', 9: 'productTags' };
    if (sortType === 7) return (product: Product) => exists(product, 'branch.specials');
    if (sortType === 8) return (product: Product) => ids.some(user => bought[user]?.includes(product.id));
    return (product: Product) => !!paths[sortType] && hasValue(product, [paths[sortType], ids]);
  };
  return boosts
    .map(selectorOf)
    .reverse()
    .reduce((all, isFirst) => [...all.filter(isFirst), ...all.filter(product => !isFirst(product))], products);
}

export const page = <T>(entries: T[], from = 0, size = entries.length) => entries.slice(from, from + size);

/** Returns the brands, categories and so on by which a list can be filtered, the most frequent first. */
export function filterOptions(products: Product[]) {
  const countBy = <T extends { id?: number }>(pick: (product: Product) => (T | undefined)[]) => {
    const found = new Map<number, T & { count: number }>();
    for (const each of products.flatMap(pick)) {
      if (each?.id) found.set(each.id, { ...each, count: (found.get(each.id)?.count ?? 0) + 1 });
    }
    return [...found.values()].sort((a, b) => b.count - a.count);
  };
  return {
    families: countBy(({ family: { id, names } }) => [{ id, names }]),
    brands: countBy(({ brand }) => [brand]),
    categories: countBy(({ family }) => (family.categoriesPaths ?? []).map(path => path[1])),
    supervisions: countBy(({ supervisions }) => (supervisions ?? []) as { id: number }[]),
    productTags: countBy(({ productTags }) => productTags.map(id => ({ id }))),
    tags: [],
  };
}
