import type { Special as AppSpecial } from '../../src/app/product/special.ts';
import type { Market } from './market.ts';
import { PICTURES } from './pictures.ts';
import { type Catalog, type Product, hiddenProduct, productNamed } from './products.ts';
import { texts } from './texts.ts';

/** The reward of a special: its type for the app, and how to calculate its discount. */
interface Reward {
  /** A value of the app's `PROMOTION_TYPES`. */
  type: number;
  /** What the shopper has to buy: a number of pieces, or an amount of money if `amount` is true. */
  buy: number;
  amount?: boolean;
  gift: { total: number; quantity: number; product?: string };
  tag: Record<number, string>;
  /** Returns the discount on pieces with these prices. */
  off(prices: number[]): number;
}

export type Special = AppSpecial & {
  startDate: string;
  endDate: string;
  displayOnWeb: boolean;
  displayOnMobile: boolean;
  productTags: number[];
  specialCategories: number[];
};

export interface Offer {
  special: Special;
  reward: Reward;
  products: Product[];
  gifts: Product[];
  /** The offer only applies if this coupon is in the cart. */
  coupon?: Product;
  kind?: CouponKind;
  /** The price of the coupon, in points. */
  points?: number;
}

const money = (value: number) => `₪${Number.isInteger(value) ? value : value.toFixed(2)}`;
const sum = (values: number[]) => values.reduce((sum, value) => sum + value, 0);
const falling = (prices: number[]) => [...prices].sort((a, b) => b - a);

/** Returns a reward such as "3 for ₪10". */
const together = (buy: number, price: number): Reward => ({
  type: 2,
  buy,
  gift: { total: price, quantity: buy },
  tag: texts(`${buy} for ${money(price)}`, `${buy} ב-${money(price)}`),
  off: prices => {
    const groups = Math.floor(prices.length / buy);
    return Math.max(0, sum(falling(prices).slice(0, groups * buy)) - groups * price);
  },
});

/** Returns a reward such as "2 + 1 free". With `part`, the last piece costs that part of its price. */
const oneMore = (buy: number, part = 0): Reward => ({
  type: part ? 4 : 1,
  buy,
  gift: { total: part, quantity: 1 },
  tag: part ? texts('2nd at half price', 'השני בחצי מחיר') : texts(`${buy} + 1 free`, `${buy} + 1 מתנה`),
  off: prices => (1 - part) * sum(falling(prices).filter((_, at) => at % (buy + 1) === buy)),
});

const percent = (part: number): Reward => ({
  type: 8,
  buy: 1,
  gift: { total: part / 100, quantity: 1 },
  tag: texts(`${part}% off`, `${part}% הנחה`),
  off: prices => (sum(prices) * part) / 100,
});

const spend = (buy: number, product: string, price: number): Reward => ({
  type: 3,
  buy,
  amount: true,
  gift: { total: price, quantity: 1, product },
  tag: texts(`Spend ${money(buy)}, get a gift for ${money(price)}`, `בקנייה ב-${money(buy)} מתנה ב-${money(price)}`),
  off: () => 0,
});

const reduced = (price: number): Reward => ({
  ...together(1, price),
  tag: texts(`Now ${money(price)}`, `עכשיו ${money(price)}`),
});

interface Campaign {
  /** The name that marks the products of the special in `products.txt`. */
  name: string;
  english: string;
  hebrew: string;
  reward: Reward;
  /** The id of the club, if only its members get the special. */
  club?: number;
  limit?: number;
}

const campaigns = ({ price }: Market): Campaign[] => [
  { name: 'barbecue', english: 'For the barbecue', hebrew: 'הכול למנגל', reward: percent(15) },
  { name: 'yoghurt', english: 'Yoghurts', hebrew: 'יוגורטים', reward: together(4, price(17.9)) },
  { name: 'chocolate', english: 'Kakao Blu chocolate', hebrew: 'שוקולד קקאו בלו', reward: oneMore(2), limit: 2 },
  { name: 'cola', english: 'Large soft drinks', hebrew: 'משקאות קלים גדולים', reward: together(3, price(21)) },
  { name: 'cleaning', english: 'Brightly cleaning', hebrew: 'מוצרי ניקיון ברייטלי', reward: percent(20) },
  { name: 'crisps', english: 'Crunchies crisps', hebrew: "חטיפי קראנצ'יז", reward: together(2, price(16)) },
  { name: 'icecream', english: 'Frosty ice cream', hebrew: 'גלידות פרוסטי', reward: oneMore(1, 0.5) },
  { name: 'citrus', english: 'Citrus week', hebrew: 'שבוע ההדרים', reward: percent(10) },
  { name: 'plant', english: 'Plant drinks', hebrew: 'משקאות צמחיים', reward: together(2, price(20)) },
  { name: 'italian', english: 'An Italian evening', hebrew: 'ערב איטלקי', reward: together(3, price(24.9)) },
  { name: 'wine', english: 'Karmei Shir wines', hebrew: 'יינות כרמי שיר', reward: together(2, price(89)), limit: 3 },
  { name: 'beer', english: 'Galilee beers', hebrew: 'בירות מהגליל', reward: together(4, price(32)) },
  { name: 'cheese', english: 'Cheese for toast', hebrew: 'גבינות לטוסט', reward: percent(12), club: 1 },
  { name: 'care', english: 'Naya, all you need', hebrew: 'כל מוצרי נאיה', reward: oneMore(1, 0.5), club: 1 },
  {
    name: 'baby',
    english: 'Nappies and wipes',
    hebrew: 'חיתולים ומגבונים',
    reward: spend(Math.round(price(99)), 'Teddy bear', price(9.9)),
  },
  { name: 'milk', english: 'Fresh milk 1%', hebrew: 'חלב טרי 1%', reward: together(2, price(12)) },
];

/** Coupons, each with a code that shoppers may enter, a kind by which they can filter, and maybe a price in points. */
const coupons = ({ price }: Market): (Campaign & { code: string; kind: CouponKind; points?: number })[] => [
  { code: 'COFFEE25', kind: 1, name: 'coffee', english: 'Coffee break', hebrew: 'הפסקת קפה', reward: percent(25) },
  {
    code: 'SUNDAE',
    kind: 2,
    name: 'icecream',
    english: 'A sweet weekend',
    hebrew: 'סוף שבוע מתוק',
    reward: oneMore(1),
    limit: 1,
  },
  {
    code: 'HELLOBABY',
    kind: 1,
    name: 'baby',
    english: 'Welcome, little one',
    hebrew: 'ברוך הבא, קטנטן',
    reward: percent(30),
  },
  {
    code: 'PASTA3',
    kind: 1,
    name: 'italian',
    english: 'Pasta night',
    hebrew: 'ערב פסטה',
    reward: together(3, price(19.9)),
  },
  {
    code: 'CHOCO50',
    kind: 3,
    name: 'chocolate',
    english: 'Your chocolate',
    hebrew: 'השוקולד שלכם',
    reward: percent(50),
    points: 60,
  },
  {
    code: 'CHEESE',
    kind: 4,
    name: 'cheese',
    english: 'Cheese on toast',
    hebrew: 'טוסט עם גבינה',
    reward: together(2, price(25)),
  },
];

/** The names of the kinds of coupons. The app translates them. */
export const couponKinds = { 1: 'Specials', 2: 'Gifts', 3: 'Points', 4: 'Loyalty Club' };
type CouponKind = keyof typeof couponKinds;

const days = 24 * 60 * 60 * 1000;
const clubs: Record<number, Record<number, { description: string }>> = {
  1: { 1: { description: 'לחברי המועדון' }, 2: { description: 'Club members' } },
};

/** Creates this week's specials. Also adds a summary of each special to its products. */
export function createOffers({ products, offers }: Catalog, now: Date, market: Market): Offer[] {
  const find = (id: number) => products.find(product => product.id === id)!;
  const reductions = products
    .filter(product => product.branch.salePrice)
    .map(product => ({ product, reward: reduced(product.branch.salePrice!) }));

  const all = [
    ...campaigns(market).map(campaign => ({ ...campaign, products: offers[campaign.name].map(find) })),
    ...reductions.map(({ product, reward }) => ({
      name: '',
      english: product.names[2].short,
      hebrew: product.names[1].short,
      reward,
      products: [product],
    })),
  ].map((campaign, at) => createOffer(campaign, 5001 + at, now, name => productNamed(products, name)));
  return all.map(announce);
}

/**
 * Creates the offers of the coupons. Also adds a product for each coupon to the catalog, which stands for the coupon in
 * the cart.
 */
export function createCoupons({ products, offers }: Catalog, now: Date, market: Market): Offer[] {
  return coupons(market).map(({ code, kind, points, ...campaign }, at) => {
    const coupon = hiddenProduct(9101 + at, campaign.english, campaign.hebrew, 0);
    products.push(Object.assign(coupon, { isCoupon: true, isForAllUsers: true, localBarcode: code }));
    const taking = products.filter(({ id }) => offers[campaign.name].includes(id));
    const offer = createOffer({ ...campaign, products: taking }, 6001 + at, now, name => productNamed(products, name));
    offer.special.isCoupon = true;
    coupon.branch.specials!.push(summary(offer.special));
    return announce({ ...offer, coupon, kind, points });
  });
}

/** Adds a summary of the special to its products. */
function announce(offer: Offer): Offer {
  for (const { branch } of offer.products) branch.specials!.push(summary(offer.special));
  return offer;
}

function createOffer(
  { name, english, hebrew, reward, club, limit, products }: Campaign & { products: Product[] },
  id: number,
  now: Date,
  named: (name: string) => Product,
): Offer {
  const today = Math.floor(now.getTime() / days) * days;
  const item = products.length === 1 ? products[0] : undefined;
  const ids = products.map(({ id }) => ({ id }));
  const gifts = reward.gift.product ? [named(reward.gift.product)] : [];
  const language = (id: 1 | 2, title: string, limitText: string) => ({
    name: item ? `${title}, ${reward.tag[id]}` : `${title}: ${reward.tag[id]}`,
    promotionTag: reward.tag[id],
    limitText: limit ? limitText : undefined,
  });
  const special: Special = {
    id,
    description: `${english}: ${reward.tag[2]}`,
    names: {
      1: language(1, hebrew, `עד ${limit} מימושים בקנייה`),
      2: language(2, english, `Up to ${limit} times an order`),
    },
    frontendImageUrl: `${PICTURES}/specials/${id}.svg`,
    startDate: new Date(today - 3 * days).toISOString(),
    endDate: new Date(today + (4 + (id % 5) * 2) * days - 1000).toISOString(),
    priority: name ? 10 : 5,
    sort: id,
    displayOnWeb: true,
    displayOnMobile: true,
    isCoupon: false,
    isCase: false,
    loyaltyClubsIds: club ? [club] : [],
    icons: club ? { [club]: clubs[club] } : {},
    item,
    hasOneProduct: !!item,
    hasMultipleBuckets: false,
    limit,
    levels: [
      {
        type: reward.type,
        purchases: [{ type: reward.amount ? 2 : 1, total: reward.buy, products: ids as Product[] }],
        gifts: [
          {
            type: 2,
            total: reward.gift.total,
            quantity: reward.gift.quantity,
            products: (gifts.length ? gifts.map(({ id }) => ({ id })) : ids) as Product[],
          },
        ],
      },
    ],
    productTags: name === 'barbecue' ? [20] : [],
    specialCategories: [name ? 1 : 2],
  };
  return { special, reward, products, gifts };
}

function summary({ levels, item: _, frontendImageUrl: _picture, ...special }: Special): AppSpecial {
  const { type, purchases, gifts } = levels![0];
  return {
    ...special,
    firstLevel: {
      type,
      firstPurchaseTotal: purchases![0].total,
      firstGift: { total: gifts![0].total, quantity: gifts![0].quantity },
    },
  };
}
