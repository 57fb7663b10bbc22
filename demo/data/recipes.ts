import type { PerLanguage } from '../../src/app/product/product.ts';
import { PICTURES } from './pictures.ts';
import { type Product, productNamed } from './products.ts';
import { texts } from './texts.ts';

interface Ingredient {
  name: string;
  sort: number;
  quantity: number;
  unitOfMeasureId: number;
  unitOfMeasureNames: PerLanguage<string>;
  conversionCount: number;
  products: { product: Product }[];
}

export interface Recipe {
  id: number;
  name: string;
  description: string;
  image: string;
  author: string;
  source: string;
  preparationTime: number;
  groups: { name: string; steps: { description: string; sort: number }[]; ingredients: Ingredient[] }[];
  /** The names of the drawings in its picture. */
  drawings: string[];
}

/** The units of measure in Hebrew. */
const measures: Record<string, string> = { tsp: 'כפית', tbsp: 'כף', cup: 'כוס', g: 'גרם' };

/** An ingredient: its amount, its unit (empty for pieces), its name, and the name of the product to buy. */
type Line = [amount: number, unit: string, name: string, product: string];

const recipes: [
  name: string,
  minutes: number,
  drawings: string,
  description: string,
  lines: Line[],
  steps: string[],
][] = [
  [
    'Shakshuka for four',
    30,
    'egg tomato onion bell-pepper herb',
    'Eggs in a thick tomato sauce, eaten from the pan with bread.',
    [
      [6, '', 'eggs', 'Eggs, large, dozen'],
      [8, '', 'ripe tomatoes', 'Tomatoes'],
      [1, '', 'onion', 'Onions'],
      [2, '', 'red peppers', 'Red peppers'],
      [1.5, 'tsp', 'sweet paprika', 'Sweet paprika'],
      [1, '', 'loaf of good bread', 'Sourdough with rye'],
    ],
    [
      'Fry the onion and the peppers slowly until soft.',
      'Add the tomatoes and the paprika, and let it thicken for fifteen minutes.',
      'Make six hollows, break an egg into each, cover, and wait until the whites are set.',
    ],
  ],
  [
    'Spaghetti with tomato and basil',
    20,
    'spaghetti tomato cheese-wedge herb garlic',
    'The one that everybody at the table eats.',
    [
      [500, 'g', 'spaghetti', 'Spaghetti no. 5'],
      [1, '', 'jar of tomato and basil sauce', 'Tomato and basil sauce'],
      [0.25, 'cup', 'olive oil', 'Extra virgin olive oil, cold pressed'],
      [50, 'g', 'Parmesan', 'Parmesan, aged 24 months'],
      [0.5, '', 'bunch of basil', 'Basil in a pot'],
    ],
    [
      'Boil the spaghetti in plenty of salted water.',
      'Warm the sauce with the oil.',
      'Toss, grate the cheese over it, tear the basil.',
    ],
  ],
  [
    'Hummus bowl with roasted vegetables',
    35,
    'roasted-sweet-potato broccoli beans lemon olive',
    'Warm vegetables on cool hummus.',
    [
      [1, '', 'tub of hummus', 'Hummus with whole chickpeas'],
      [2, '', 'sweet potatoes', 'Sweet potatoes'],
      [1, '', 'head of broccoli', 'Broccoli'],
      [0.5, '', 'lemon', 'Lemons'],
      [2, 'tbsp', 'tahini', 'Tahini, ready to eat'],
    ],
    [
      'Roast the vegetables at 220°C for 25 minutes.',
      'Spread the hummus, heap them on it, finish with lemon and tahini.',
    ],
  ],
  [
    'Berry breakfast bowl',
    5,
    'blueberries strawberry banana honey-pot bowl-with-spoon',
    'Five minutes, and you are out of the door.',
    [
      [1, '', 'tub of Greek yoghurt', 'Greek yoghurt 5%'],
      [0.75, 'cup', 'granola', 'Crunchy granola with almonds, cranberries and honey'],
      [125, 'g', 'blueberries', 'Blueberries'],
      [1, '', 'banana', 'Bananas'],
      [1, 'tbsp', 'honey', 'Wildflower honey'],
    ],
    ['Everything into a bowl, in this order.'],
  ],
];

/**
 * Creates the recipes. Each is also added to the product of its first ingredient, so that lists show the recipe after
 * it.
 */
export function createRecipes(products: Product[]): Recipe[] {
  const find = (title: string) => productNamed(products, title);
  return recipes.map(([name, preparationTime, drawings, description, lines, steps], at) => {
    const { id, image, author } = { id: 301 + at, image: `${PICTURES}/recipes/${301 + at}.svg`, author: 'Noa Barak' };
    find(lines[0][3]).recipes = [1, 2].map(languageId => ({
      id,
      languageId,
      retailerId: 1,
      name,
      image,
      author,
      events: {},
    }));
    const ingredients = lines.map(([quantity, unit, name, title], sort) => ({
      name,
      sort,
      quantity,
      unitOfMeasureId: unit ? 1 : 8,
      unitOfMeasureNames: texts(unit, measures[unit] ?? ''),
      conversionCount: 1,
      products: [{ product: find(title) }],
    }));
    const groups = [{ name: '', steps: steps.map((description, sort) => ({ description, sort })), ingredients }];
    const source = 'Green Basket kitchen';
    return { id, name, description, image, author, source, preparationTime, groups, drawings: drawings.split(' ') };
  });
}
