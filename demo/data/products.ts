import { readFileSync } from 'node:fs';
import type { Named, Product as AppProduct, ProductImage } from '../../src/app/product/product.ts';
import { brands } from './brands.ts';
import { DELIVERY_PRODUCTS, FEES } from './branches.ts';
import { MEMBERSHIP_PRODUCTS } from './loyalty.ts';
import { type Drawing, PICTURES, isPackage } from './pictures.ts';
import { tagIds, tagType } from './tags.ts';
import { texts } from './texts.ts';

/** A product as the back end stores it. Some fields that are optional in the app are always there. */
export type Product = AppProduct &
  Required<Pick<AppProduct, 'productId' | 'barcode' | 'localBarcode' | 'productTags' | 'branch' | 'family'>> & {
    id: number;
    names: Record<number, { short: string; long: string }>;
    /** Whether the cart screen suggests the product, and whether the home screen does. */
    isSuggested?: boolean;
    isOnHomePageCarousel?: boolean;
    /** Recipes and banners that the app inserts into lists after this product. */
    recipes?: Bumper[];
    promotionBanners?: Bumper[];
  };

interface Bumper {
  id: number;
  languageId?: number;
  retailerId: number;
  [field: string]: unknown;
}

export interface Category {
  id: number;
  names: Record<number, string>;
  /** How the category shows its products: 1 like its parent, 2 as usual, 3 as a menu, 4 as large items. */
  type: number;
  level: number;
  subCategories: Category[];
  iconImage: string;
  iconSelectedImage: string;
  mobileImage?: string;
  categoryDescription: string;
  description: string;
  keywords: string;
  categorySort: unknown[];
  branches: Record<string, { isVisible: boolean }>;
}

export interface Catalog {
  products: Product[];
  tree: Category[];
  /** Ids of the products in each special, by the special's name. */
  offers: Record<string, number[]>;
  /** The drawing of each product and the brand on its package, by the id of the product. */
  drawings: Map<number, Drawing>;
}

/** Returns the product with this English name. Throws an error if there is none. */
export function productNamed(products: Product[], name: string): Product {
  const found = products.find(({ names }) => names[2].short === name);
  if (!found) throw new Error(`There is no product "${name}"`);
  return found;
}

const units: Record<string, [hebrew: string, id: number]> = {
  g: ['גרם', 1],
  kg: ['ק"ג', 2],
  ml: ['מ"ל', 3],
  l: ['ליטר', 4],
  unit: ['יחידה', 5],
  units: ['יחידות', 6],
  mg: ['מ"ג', 7],
  kcal: ['קק"ל', 8],
};

/** Options of which the shopper chooses one before adding the product to the cart. */
const choices: Record<string, [english: string, hebrew: string, values: [string, string][]]> = {
  cut: [
    'Cut',
    'חיתוך',
    [
      ['Whole', 'שלם'],
      ['Sliced', 'פרוס'],
      ['In cubes', 'קוביות'],
    ],
  ],
  bread: [
    'Bread',
    'לחם',
    [
      ['As it comes', 'כמו שהוא'],
      ['Wholewheat', 'מחיטה מלאה'],
      ['Gluten-free', 'ללא גלוטן'],
    ],
  ],
  milk: [
    'Milk',
    'חלב',
    [
      ['Cow’s milk', 'חלב פרה'],
      ['Oat', 'שיבולת שועל'],
      ['Soya', 'סויה'],
    ],
  ],
};

const supervision = (id: number, english: string, hebrew: string) => ({
  id,
  name: english,
  names: texts(english, hebrew),
  imageUrl: `${PICTURES}/icons/check-mark-button.svg`,
});
/** The kosher supervision of the products, by the id of their department. */
const supervisions: Record<number, ReturnType<typeof supervision> | undefined> = {
  200: supervision(1, 'Kosher dairy', 'כשר חלבי'),
  400: supervision(2, 'Kosher meat', 'כשר בשרי'),
};

const facts = ['calories', 'totalFat', 'saturatedFat', 'totalCarbohydrates', 'dietaryFiber', 'protein', 'sodium'];
const types: Record<string, number> = { menu: 3, large: 4 };
const capital = (text: string) => text[0].toUpperCase() + text.slice(1);

interface Shelf {
  path: Category[];
  says: Record<number, string>;
  allergens: Record<number, string>;
  nutrition: number[];
}

/** Reads `products.txt`. Each back end calls this for itself, because it changes its products while it runs. */
export function readCatalog(): Catalog {
  const catalog: Catalog = { products: [], tree: [], offers: {}, drawings: new Map() };
  const shelf: Shelf = { path: [], says: texts('', ''), allergens: texts('', ''), nutrition: [] };
  const [, list] = readFileSync(new URL('products.txt', import.meta.url), 'utf8').split('\n---\n');
  for (const line of list.split('\n').filter(Boolean)) {
    const [sign] = line.split(' ', 1);
    const cells = line
      .slice(/^[#>!=]/.test(sign) ? sign.length : 0)
      .split('|')
      .map(cell => cell.trim());
    if (sign[0] === '#') openCategory(catalog, shelf, sign.length, cells);
    else if (sign === '>') shelf.says = texts(cells[0], cells[1]);
    else if (sign === '!') shelf.allergens = texts(cells[0], cells[1]);
    else if (sign === '=') shelf.nutrition = cells[0].split(' ').map(Number);
    else addProduct(catalog, shelf, cells);
  }
  for (const [id, price] of Object.entries(FEES)) {
    catalog.products.push(hiddenProduct(Number(id), 'Delivery', 'משלוח', price));
  }
  catalog.products.push(hiddenProduct(DELIVERY_PRODUCTS.express, 'Express delivery', 'משלוח אקספרס', 34.9));
  const memberships = [
    hiddenProduct(MEMBERSHIP_PRODUCTS.join, 'Club membership', 'חברות במועדון', 0),
    hiddenProduct(MEMBERSHIP_PRODUCTS.renewal, 'Club membership, renewed', 'חידוש חברות במועדון', 29),
  ];
  // The cart lists memberships under this category, which has no shelf in the shop.
  const family = { id: 990, categories: [{ id: 990, names: texts('Club', 'מועדון') }] };
  catalog.products.push(...memberships.map(product => ({ ...product, family })));
  return catalog;
}

function openCategory(catalog: Catalog, shelf: Shelf, level: number, [english, hebrew, drawing, kind]: string[]) {
  shelf.path.length = level - 1;
  shelf.allergens = texts('', '');
  shelf.nutrition = [];
  const parent = shelf.path.at(-1);
  const siblings = parent?.subCategories ?? catalog.tree;
  const icon = drawing ? `${PICTURES}/icons/${drawing}.svg` : '';
  const category: Category = {
    // Ids show the position: 300 is the third department, 320 its second aisle, and 321 the first shelf there.
    id: (parent?.id ?? 0) + (siblings.length + 1) * 10 ** (3 - level),
    names: texts(english, hebrew),
    type: level > 1 ? 1 : (types[kind] ?? 2),
    level,
    subCategories: [],
    iconImage: icon,
    iconSelectedImage: icon,
    mobileImage: level === 1 ? icon : undefined,
    categoryDescription: '',
    description: `${english} from Green Basket, delivered to your door.`,
    keywords: english.toLowerCase(),
    categorySort: [],
    branches: { 1: { isVisible: true }, 2: { isVisible: true } },
  };
  siblings.push(category);
  shelf.path.push(category);
}

function addProduct(catalog: Catalog, { path, says, allergens, nutrition }: Shelf, cells: string[]): void {
  const [english, hebrew, brand, size, price, drawing, more] = cells;
  const id = 1001 + catalog.products.length;
  const words = (more ?? '').split(' ');
  const after = (word: string, at = 1) => (words.includes(word) ? Number(words[words.indexOf(word) + at]) : undefined);
  const regularPrice = Number(price);
  const packQuantity = after('pack');
  const brandNames = brand ? texts(brand, brands[brand][0]) : undefined;
  const shelf = path.at(-1)!;
  const named = path.map(({ id, names }): Named => ({ id, names }));
  const choice = words.find(word => word in choices);

  const productTags = words.flatMap(word => tagIds[word.replace('@', '')] ?? []);
  if (!words.includes('no-express') && !words.includes('18')) productTags.push(tagIds['express']!);
  for (const word of words.filter(word => word[0] === '@')) (catalog.offers[word.slice(1)] ??= []).push(id);
  catalog.drawings.set(id, { text: drawing, brand });

  const dataIn = (language: 1 | 2) => ({
    description: says[language],
    containAllergens: words.includes('vegan') ? '' : allergens[language],
  });
  const long = (name: string, language: 1 | 2) => (brandNames ? `${name}, ${brandNames[language]}` : name);
  catalog.products.push({
    id,
    productId: id + 500_000,
    barcode: barcode(id),
    localBarcode: String(id),
    names: { 1: { short: hebrew, long: long(hebrew, 1) }, 2: { short: english, long: long(english, 2) } },
    brand: brandNames && { id: Object.keys(brands).indexOf(brand) + 1, names: brandNames },
    family: {
      id: shelf.id,
      names: { 1: { name: shelf.names[1] }, 2: { name: shelf.names[2] } },
      categories: named,
      categoriesPaths: [named],
    },
    categories: [named.at(-1)!],
    department: { id: path[0].id },
    productTags,
    productTagsData: productTags.map(id => ({ id, typeId: tagType(id), isActive: true, isRetailerRelation: true })),
    ...amount(size),
    isSuggested: id % 20 === 5,
    isOnHomePageCarousel: id % 20 === 5,
    productProperties: choice ? [choiceOf(choice)] : undefined,
    supervisions: [supervisions[path[0].id] ?? []].flat(),
    image: { id, url: `${PICTURES}/products/${id}/{{size}}.svg`, typeId: 1, isDefault: true },
    images: otherPictures(id, { text: drawing, brand }, words.includes('all-sides')),
    data: { 1: dataIn(1), 2: dataIn(2) },
    nutritionFacts: nutrition.map((value, at) => ({
      nutritionFact: { name: capital(facts[at]) },
      value,
      unitOfMeasure: unit(at === 0 ? 'kcal' : at === 6 ? 'mg' : 'g'),
    })),
    branch: {
      isActive: true,
      isVisible: true,
      isOutOfStock: words.includes('out'),
      regularPrice,
      salePrice: after('sale'),
      packQuantity,
      packPrice: packQuantity && Math.round(packQuantity * regularPrice * 100) / 100,
      case: words.includes('case') ? { items: after('case'), price: after('case', 2) } : undefined,
      linkedProductPrice: words.includes('deposit') ? 0.3 * Number(/^(\d+)×/.exec(size)?.[1] ?? 1) : undefined,
      taxAmount: path[0].id === 100 ? 0 : 0.18,
      markupPercentage: 0,
      ageRestriction: words.includes('18') ? 18 : undefined,
      aisleName: String(path[1].id / 10),
      specials: [],
    },
  });
}

/** The number of pictures in a 360° view. */
const SIDES = 24;

function otherPictures(id: number, drawing: Drawing, fromAllSides: boolean): ProductImage[] {
  const [content, sides] = [`${PICTURES}/contents/${id}/{{size}}.svg`, `${PICTURES}/sides/{{size}}`];
  return [
    ...(isPackage(drawing) ? [{ id: id + 10_000, url: content, typeId: 1, sort: 1 }] : []),
    ...(fromAllSides ? [{ id: id + 20_000, url: sides, typeId: 2, sort: 2, imagesLength: SIDES }] : []),
  ];
}

/**
 * Parses the size of a product: "6×330 ml" is six pieces, "kg 0.2" is sold by weight with pieces of about 200 g, and
 * "kg" is sold by weight only.
 */
function amount(size: string): Partial<Product> {
  const weighable = /^kg ?([\d.]+)?$/.exec(size);
  if (weighable) {
    const weight = weighable[1] ? Number(weighable[1]) : undefined;
    return {
      isWeighable: true,
      weight,
      unitResolution: weight ? 0.25 : 0.1,
      productDisplayModeId: weight ? 3 : 1,
      unitOfMeasure: unit('kg'),
    };
  }
  const [, pieces, weight, name] = /^(?:(\d+)×)?([\d.]+) (\w+)$/.exec(size)!;
  return {
    isWeighable: false,
    weight: Number(weight),
    numberOfItems: pieces ? Number(pieces) : 1,
    unitOfMeasure: unit(name),
  };
}

const unit = (name: string) => ({ id: units[name]?.[1] ?? 0, names: texts(name, units[name]?.[0] ?? name) });

function choiceOf(word: string) {
  const id = Object.keys(choices).indexOf(word) + 1;
  const [english, hebrew, values] = choices[word];
  const names = (english: string, hebrew: string) => ({ 1: { name: hebrew }, 2: { name: english } });
  return {
    id,
    names: names(english, hebrew),
    values: values.map((value, at) => ({ id: id * 10 + at, names: names(...value) })),
  };
}

/** Returns the EAN-13 barcode of a product, with its check digit. */
function barcode(id: number): string {
  const digits = `72900${String(id).padStart(7, '0')}`;
  const sum = [...digits].reduce((sum, digit, at) => sum + Number(digit) * (at % 2 ? 3 : 1), 0);
  return digits + ((10 - (sum % 10)) % 10);
}

/** Returns a product that appears only in the cart, such as a delivery fee. */
export function hiddenProduct(id: number, english: string, hebrew: string, regularPrice: number): Product {
  return {
    id,
    productId: id + 500_000,
    barcode: barcode(id),
    localBarcode: String(id),
    names: { 1: { short: hebrew, long: hebrew }, 2: { short: english, long: english } },
    family: { id: 0 },
    productTags: [],
    branch: { isActive: true, isVisible: false, isOutOfStock: false, regularPrice, taxAmount: 0.18, specials: [] },
  };
}
