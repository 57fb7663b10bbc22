import { formatMoment } from '../../../frame/filters/dates';
import type { Measure, Product } from '../../../product/product';
import { name } from '../../../frame/filters/name';
import { tryParseJson } from '../../../frame/json';

/** A detail of a product. `text` may contain HTML. */
interface Fact {
  title?: string;
  text: string;
}

export interface Section {
  title: string;
  facts: Fact[];
}

export const measureText = ({ value, unitOfMeasure }: Measure, separator = ' '): string =>
  value == null ? '' : `${value}${separator}${name(unitOfMeasure?.names)}`;

/**
 * Returns a product's details in sections, without empty ones. If `isLarge` is true, the product's page shows the
 * description at the top, so the section "About the product" is left out.
 */
export function detailSections(product: Product, isLarge: boolean): Section[] {
  const { dataEffectiveTime } = product;
  // The back end sends null for missing data.
  const [metaData, dimensions] = [product.metaData ?? {}, product.dimensions ?? {}];
  const productText = (field: string) => name(product.data, field);
  const createFact = (title: string | undefined, text: string): Fact => ({ title, text });
  const percent = (value?: number) => (value == null ? '' : `${value}%`);
  const listed = tryParseJson<unknown>(productText('attributesList'), []);
  const attributes: { key?: unknown; value?: unknown }[] = Array.isArray(listed) ? listed.filter(Boolean) : [];

  const ingredients = [
    createFact('List of ingredients', productText('ingredients')),
    createFact('Allergies contained', productText('containAllergens')),
    createFact('Possible allergies', productText('mightContainAllergens')),
  ];
  const sections: Section[] = [
    {
      title: 'Recipes and allergies',
      facts: ingredients.some(each => each.text)
        ? [
            ...ingredients,
            createFact('Free from', productText('freeFromAllergens')),
            createFact('Preparation and usage', productText('preparationAndUsage')),
          ]
        : [],
    },
    {
      title: 'About the product',
      facts: isLarge
        ? []
        : [
            createFact('Product description', productText('description')),
            createFact(undefined, productText('productStory')),
            createFact('Brand', productText('brand')),
            createFact('Manufacturer', productText('manufacturersAddress')),
          ],
    },
    {
      title: 'Extra info and instructions',
      facts: [
        createFact(undefined, productText('direction')),
        createFact('Storage instructions', productText('storageInstructions')),
        createFact('Possible allergies', productText('warnings')),
        createFact('Fat percentage', percent(metaData.fatPercentage)),
        createFact('Cream percentage', percent(metaData.creamPercentage)),
        createFact('Fruit percentage', percent(metaData.fruitPercentage)),
        createFact('Alcohol percentage', percent(metaData.alcoholPercentage)),
        createFact('PH', String(metaData.ph ?? '')),
      ],
    },
    {
      title: 'General information',
      facts: [
        createFact('Country of origin', (metaData.originCountries ?? []).map(({ names }) => name(names)).join(', ')),
        ...attributes.map(({ key, value }) => createFact(String(key ?? ''), String(value ?? ''))),
        createFact('Date taken into effect', formatMoment(dataEffectiveTime, 'date')),
        createFact('Height', measureText(dimensions.height ?? {})),
        createFact('Depth', measureText(dimensions.depth ?? {})),
        createFact('Width', measureText(dimensions.width ?? {})),
        createFact('Net width', measureText(dimensions.netWeight ?? {})),
        createFact('Gross width', measureText(dimensions.grossWeight ?? {})),
      ],
    },
  ];
  return sections
    .map(({ title, facts }) => ({ title, facts: facts.filter(each => each.text) }))
    .filter(({ facts }) => facts.length);
}
