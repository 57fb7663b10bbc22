import { tryParseJson } from '../../frame/json';
import { tryParseUrl } from '../../frame/url';
import type { PerLanguage, Product } from '../../product/product';

/** A recipe: its ingredients, its steps, and the shop's products for the ingredients. */
export interface Recipe {
  name?: string;
  description?: string;
  image?: string;
  author?: string;
  source?: string;
  sourceUrl?: string;
  /** In minutes. */
  preparationTime?: number;
  groups: RecipeGroup[];
}

/** A part of a recipe, such as the sauce. */
export interface RecipeGroup {
  name?: string;
  steps: { description?: string; sort?: number }[];
  ingredients: Ingredient[];
}

export interface Ingredient {
  name?: string;
  sort?: number;
  quantity?: number;
  unitOfMeasureId?: number;
  unitOfMeasureNames?: PerLanguage<string>;
  conversionCount?: number;
  /** Barcodes of the ingredient's products. Only recipes from other sites contain them. */
  productsFilters?: { barcode: string }[];
  products?: IngredientProduct[];
  // The quantity, split into a whole number and a fraction, such as 2 1/2.
  wholeNumber?: number;
  numerator?: number;
  denominator?: number;
}

/** A product of the shop for an ingredient, with the quantity that goes into the cart. */
export interface IngredientProduct {
  product: Product;
  conversionCount?: number;
  quantity?: number;
}

/**
 * Reads a recipe that another site has sent as JSON. Keeps only texts, numbers and web URLs. Takes only the barcodes of
 * its products, because another site can't be trusted with names and prices.
 */
export function readOutsideRecipe(text: string): Recipe | undefined {
  const { groups, preparationTime, image, sourceUrl, ...rest } = record(parsed(text));
  if (!Array.isArray(groups)) return undefined;
  return {
    ...texts(rest, 'name', 'description', 'author', 'source'),
    image: webAddress(image),
    sourceUrl: webAddress(sourceUrl),
    preparationTime: number(preparationTime),
    groups: groups.map(group => {
      const { steps, ingredients, ...own } = record(group);
      return {
        ...texts(own, 'name'),
        steps: list(steps).map(step => ({ ...texts(step, 'description'), sort: number(step['sort']) })),
        ingredients: list(ingredients).map(readIngredient),
      };
    }),
  };
}

function readIngredient(ingredient: Fields): Ingredient {
  const { sort, quantity, unitOfMeasureId, unitOfMeasureNames, conversionCount, productsFilters } = ingredient;
  const units = record(unitOfMeasureNames);
  return {
    ...texts(ingredient, 'name'),
    sort: number(sort),
    quantity: number(quantity),
    unitOfMeasureId: number(unitOfMeasureId),
    unitOfMeasureNames: texts(units, ...Object.keys(units)) as PerLanguage<string>,
    conversionCount: number(conversionCount),
    productsFilters: list(productsFilters)
      .map(({ barcode }) => ({ barcode: String(barcode) }))
      .filter(({ barcode }) => /^\w+$/.test(barcode)),
  };
}

/**
 * Returns the URL if it is an http or https one. Others, such as "javascript:", must not get into a link or a picture.
 */
export function webAddress(address: unknown): string | undefined {
  if (typeof address !== 'string') return undefined;
  return /^https?:$/.test(tryParseUrl(address)?.protocol ?? '') ? address : undefined;
}

type Fields = Record<string, unknown>;

const parsed = (text: string) => tryParseJson<unknown>(text, undefined);

const record = (value: unknown): Fields => (value && typeof value === 'object' ? (value as Fields) : {});
const list = (value: unknown): Fields[] => (Array.isArray(value) ? value.map(record) : []);

function number(value: unknown): number | undefined {
  const read = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof read === 'number' && read >= 0 && read < 1e6 ? read : undefined;
}

const texts = <K extends string>(from: Fields, ...names: K[]): Partial<Record<K, string>> =>
  Object.fromEntries(
    names.filter(name => ['string', 'number'].includes(typeof from[name])).map(name => [name, String(from[name])]),
  ) as Partial<Record<K, string>>;
