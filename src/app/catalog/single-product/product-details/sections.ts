import { written } from '../../../frame/filters/dates';
import type { Measure, Product } from '../../../product/product';
import { name } from '../../../frame/filters/name';
import { tryParseJson } from '../../../frame/json';

/** A fact with the text, or markup, that says it. */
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

/** What the makers say of a product, without what they leave open. Large items tell of themselves elsewhere. */
export function detailSections(product: Product, isLarge: boolean): Section[] {
  const { dataEffectiveTime } = product;
  // The back end sends null for what it doesn't know.
  const [metaData, dimensions] = [product.metaData ?? {}, product.dimensions ?? {}];
  const text = (field: string) => name(product.data, field);
  const fact = (title: string | undefined, text: string): Fact => ({ title, text });
  const percent = (value?: number) => (value == null ? '' : `${value}%`);
  const listed = tryParseJson<unknown>(text('attributesList'), []);
  const attributes: { key: string; value: string }[] = Array.isArray(listed) ? listed.filter(Boolean) : [];

  const ingredients = [
    fact('List of Ingredients', text('ingredients')),
    fact('Allergies Contained', text('containAllergens')),
    fact('Possible Allergies', text('mightContainAllergens')),
  ];
  const sections: Section[] = [
    {
      title: 'Recipes and Allergies',
      facts: ingredients.some(each => each.text)
        ? [
            ...ingredients,
            fact('Free from', text('freeFromAllergens')),
            fact('Preparation and Usage', text('preparationAndUsage')),
          ]
        : [],
    },
    {
      title: 'About the Product',
      facts: isLarge
        ? []
        : [
            fact('Product Description', text('description')),
            fact(undefined, text('productStory')),
            fact('Brand', text('brand')),
            fact('Manufacturer', text('manufacturersAddress')),
          ],
    },
    {
      title: 'Extra Info and Instructions',
      facts: [
        fact(undefined, text('direction')),
        fact('Storage Instructions', text('storageInstructions')),
        fact('Possible Allergies', text('warnings')),
        fact('Fat Percentage', percent(metaData.fatPercentage)),
        fact('Cream Percentage', percent(metaData.creamPercentage)),
        fact('Fruit Percentage', percent(metaData.fruitPercentage)),
        fact('Alcohol Percentage', percent(metaData.alcoholPercentage)),
        fact('PH', String(metaData.ph ?? '')),
      ],
    },
    {
      title: 'General Information',
      facts: [
        fact('Country of Origin', (metaData.originCountries ?? []).map(({ names }) => name(names)).join(', ')),
        ...attributes.map(({ key, value }) => fact(key, value)),
        fact('Date taken into Effect', written(dataEffectiveTime, 'date')),
        fact('Height', measure(dimensions.height ?? {})),
        fact('Depth', measure(dimensions.depth ?? {})),
        fact('Width', measure(dimensions.width ?? {})),
        fact('Net Width', measure(dimensions.netWeight ?? {})),
        fact('Gross Width', measure(dimensions.grossWeight ?? {})),
      ],
    },
  ];
  return sections
    .map(({ title, facts }) => ({ title, facts: facts.filter(each => each.text) }))
    .filter(({ facts }) => facts.length);
}
