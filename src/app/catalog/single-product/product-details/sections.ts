import { written } from '../../../frame/filters/dates';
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

export const measure = ({ value, unitOfMeasure }: Measure, separator = ' '): string =>
  value == null ? '' : `${value}${separator}${name(unitOfMeasure?.names)}`;

/**
 * Returns a product's details in sections, without empty ones. For large items, leaves out the section "About the
 * product", because the page shows their description at the top.
 */
export function detailSections(product: Product, isLarge: boolean): Section[] {
  const { dataEffectiveTime } = product;
  // The back end sends null for missing data.
  const [metaData, dimensions] = [product.metaData ?? {}, product.dimensions ?? {}];
  const text = (field: string) => name(product.data, field);
  const fact = (title: string | undefined, text: string): Fact => ({ title, text });
  const percent = (value?: number) => (value == null ? '' : `${value}%`);
  const listed = tryParseJson<unknown>(text('attributesList'), []);
  const attributes: { key: string; value: string }[] = Array.isArray(listed) ? listed.filter(Boolean) : [];

  const ingredients = [
    fact('List of ingredients', text('ingredients')),
    fact('Allergies contained', text('containAllergens')),
    fact('Possible allergies', text('mightContainAllergens')),
  ];
  const sections: Section[] = [
    {
      title: 'Recipes and allergies',
      facts: ingredients.some(each => each.text)
        ? [
            ...ingredients,
            fact('Free from', text('freeFromAllergens')),
            fact('Preparation and usage', text('preparationAndUsage')),
          ]
        : [],
    },
    {
      title: 'About the product',
      facts: isLarge
        ? []
        : [
            fact('Product description', text('description')),
            fact(undefined, text('productStory')),
            fact('Brand', text('brand')),
            fact('Manufacturer', text('manufacturersAddress')),
          ],
    },
    {
      title: 'Extra info and instructions',
      facts: [
        fact(undefined, text('direction')),
        fact('Storage instructions', text('storageInstructions')),
        fact('Possible allergies', text('warnings')),
        fact('Fat percentage', percent(metaData.fatPercentage)),
        fact('Cream percentage', percent(metaData.creamPercentage)),
        fact('Fruit percentage', percent(metaData.fruitPercentage)),
        fact('Alcohol percentage', percent(metaData.alcoholPercentage)),
        fact('PH', String(metaData.ph ?? '')),
      ],
    },
    {
      title: 'General information',
      facts: [
        fact('Country of origin', (metaData.originCountries ?? []).map(({ names }) => name(names)).join(', ')),
        ...attributes.map(({ key, value }) => fact(key, value)),
        fact('Date taken into effect', written(dataEffectiveTime, 'date')),
        fact('Height', measure(dimensions.height ?? {})),
        fact('Depth', measure(dimensions.depth ?? {})),
        fact('Width', measure(dimensions.width ?? {})),
        fact('Net width', measure(dimensions.netWeight ?? {})),
        fact('Gross width', measure(dimensions.grossWeight ?? {})),
      ],
    },
  ];
  return sections
    .map(({ title, facts }) => ({ title, facts: facts.filter(each => each.text) }))
    .filter(({ facts }) => facts.length);
}
