import { HOST, PICTURES } from './pictures.ts';
import { texts } from './texts.ts';

/** A block of the home screen. `typeId` tells whether it shows specials, products, posters or links. */
export interface HomeComponent {
  id: number;
  typeId: number;
  names: Record<number, { title: string; text: string }>;
  backgroundColor: string;
  mainColor: string;
  subColor: string;
  items: Record<string, unknown>[];
  productIds: number[];
  productsFilters?: string;
  isTitleAsItem: boolean;
  isPlaceOnTop: boolean;
}

const colours = { backgroundColor: '#ffffff', mainColor: '#17211d', subColor: '#5a6a63' };

function block(id: number, typeId: number, english: string, hebrew: string, more: Partial<HomeComponent> = {}) {
  const titles = texts(english, hebrew);
  return {
    id,
    typeId,
    names: { 1: { title: titles[1], text: '' }, 2: { title: titles[2], text: '' } },
    ...colours,
    items: [],
    productIds: [],
    isTitleAsItem: false,
    isPlaceOnTop: false,
    ...more,
  };
}

function item(href: string, english: string, hebrew: string, picture: string, hebrewPicture = picture) {
  const titles = texts(english, hebrew);
  const names = (title: string, file: string) => {
    const mobileImageResourceUrl = `${PICTURES}/${file}`;
    // A poster has a wider picture for larger screens.
    const imageResourceUrl = mobileImageResourceUrl.replace(/\.jpg$/, '.wide.jpg');
    return { name: title, title: '', text: '', imageResourceUrl, mobileImageResourceUrl };
  };
  return { href, names: { 1: names(titles[1], hebrewPicture), 2: names(titles[2], picture) }, ...colours };
}

/** A recipe, whose name is written on its picture. */
const dish = (id: number, english: string, hebrew: string) => ({
  ...item(`/recipes/${id}`, english, hebrew, `recipes/${id}.svg`),
  mainColor: '#ffffff',
});

/** Returns the field by which a block shows all products that match a filter. */
const where = (term: Record<string, unknown>) => ({ productsFilters: JSON.stringify({ filters: { must: { term } } }) });

export const homeComponents: HomeComponent[] = [
  block(1, 1, 'This week’s specials', 'מבצעי השבוע'),
  block(2, 2, 'Fresh from the field', 'טרי מהשדה', where({ 'family.categoriesPaths.id': 100, productTags: 6 })),
  block(3, 5, 'Shop by department', 'לפי מחלקה', {
    items: [
      item('/categories/200/products', 'Dairy & Eggs', 'חלב וביצים', 'icons/glass-of-milk.svg'),
      item('/categories/300/products', 'Bakery', 'מאפייה', 'icons/croissant.svg'),
      item('/categories/400/products', 'Meat & Fish', 'בשר ודגים', 'icons/cut-of-meat.svg'),
      item('/categories/700/products', 'Drinks', 'משקאות', 'icons/cup-with-straw.svg'),
    ],
  }),
  block(4, 4, '', '', {
    items: [item('/product-tags/20/products', 'Barbecue season', 'עונת המנגל', 'scenes/barbecue.jpg')],
  }),
  block(5, 2, 'Breakfast', 'ארוחת בוקר', where({ 'family.id': [541, 231, 321, 721] })),
  block(6, 3, 'Something sweet', 'משהו מתוק', where({ 'family.categoriesPaths.id': 610 })),
  block(7, 6, 'Cook tonight', 'מבשלים הערב', {
    items: [
      dish(301, 'Shakshuka', 'שקשוקה'),
      dish(302, 'Spaghetti with tomato', 'ספגטי עם עגבניות'),
      dish(303, 'Hummus bowl', 'קערת חומוס'),
      dish(304, 'Berry breakfast', 'ארוחת בוקר עם פירות יער'),
    ],
  }),
  block(8, 4, '', '', {
    items: [
      item(
        '/categories/100/products',
        'Too good to waste',
        'חבל לזרוק',
        'scenes/no-waste.jpg',
        'scenes/no-waste.hebrew.jpg',
      ),
    ],
  }),
  block(9, 2, 'For the house', 'לבית', where({ 'department.id': 900 })),
];

/** Links that the app's bars don't contain, for a retailer that shows shortcuts above the banners. */
export const homeShortcuts = block(10, 7, '', '', {
  isPlaceOnTop: true,
  items: [
    item('/categories/100/products', 'Fruit & Vegetables', 'פירות וירקות', 'icons/red-apple.svg'),
    item('/product-tags/20/products', 'For the barbecue', 'למנגל', 'icons/cut-of-meat.svg'),
    item('/orders-history', 'Order again', 'להזמין שוב', 'icons/package.svg'),
    item('/loyalty-club', 'Our club', 'המועדון שלנו', 'icons/seedling.svg'),
  ],
});

/** A short video of fruit, for a retailer that shows a video on the home screen. */
export const homeVideo = { serviceId: 3, url: `${HOST}/video/list.m3u8`, sasUrl: `${HOST}/video/still.jpg` };
