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
  const { groups, preparationTime, image, sourceUrl, ...rest } = toRecord(parseJson(text));
  if (!Array.isArray(groups)) return undefined;
  return {
    ...pickTexts(rest, 'name', 'description', 'author', 'source'),
    image: validWebUrl(image),
    sourceUrl: validWebUrl(sourceUrl),
    preparationTime: toValidNumber(preparationTime),
    groups: groups.map(group => {
      const { steps, ingredients, ...own } = toRecord(group);
      return {
        ...pickTexts(own, 'name'),
        steps: toRecords(steps).map(step => ({ ...pickTexts(step, 'description'), sort: toValidNumber(step['sort']) })),
        ingredients: toRecords(ingredients).map(readIngredient),
      };
    }),
  };
}

function readIngredient(ingredient: Fields): Ingredient {
  const { sort, quantity, unitOfMeasureId, unitOfMeasureNames, conversionCount, productsFilters } = ingredient;
  const units = toRecord(unitOfMeasureNames);
  return {
    ...pickTexts(ingredient, 'name'),
    sort: toValidNumber(sort),
    quantity: toValidNumber(quantity),
    unitOfMeasureId: toValidNumber(unitOfMeasureId),
    unitOfMeasureNames: pickTexts(units, ...Object.keys(units)) as PerLanguage<string>,
    conversionCount: toValidNumber(conversionCount),
    productsFilters: toRecords(productsFilters)
      .map(({ barcode }) => ({ barcode: String(barcode) }))
      .filter(({ barcode }) => /^\w+$/.test(barcode)),
  };
}

/**
 * Returns the URL if it is an http or https one. Others, such as "javascript:", must not get into a link or a picture.
 */
export function validWebUrl(address: unknown): string | undefined {
  if (typeof address !== 'string') return undefined;
  return /^https?:$/.test(tryParseUrl(address)?.protocol ?? '') ? address : undefined;
}

type Fields = Record<string, unknown>;

const parseJson = (text: string) => tryParseJson<unknown>(text, undefined);

const toRecord = (value: unknown): Fields => (value && typeof value === 'object' ? (value as Fields) : {});
const toRecords = (value: unknown): Fields[] => (Array.isArray(value) ? value.map(toRecord) : []);

function toValidNumber(value: unknown): number | undefined {
  const read = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof read === 'number' && read >= 0 && read < 1e6 ? read : undefined;
}

const pickTexts = <K extends string>(from: Fields, ...names: K[]): Partial<Record<K, string>> =>
  Object.fromEntries(
    names.filter(name => ['string', 'number'].includes(typeof from[name])).map(name => [name, String(from[name])]),
  ) as Partial<Record<K, string>>;
