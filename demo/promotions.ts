import type { Gift, GiftAmounts, SpecialReminder } from '../src/app/cart/types.ts';
import type { Product } from './data/products.ts';
import type { Offer } from './data/specials.ts';

/** A line of a cart with its product, from which prices and discounts are calculated. */
export interface Wanted {
  product: Product;
  isCase: boolean;
  /** Pieces or cases, or kilograms if the product is sold by weight. */
  quantity: number;
  /** The number of pieces, if the shopper has ordered a weighed product in pieces. */
  units?: number;
}

export const roundToCents = (amount: number): number => Math.round(amount * 100 + 1e-6) / 100;

/** Returns the price of a line without discounts. */
export function fullPrice({ product, isCase, quantity }: Wanted): number {
  const { regularPrice = 0, case: box } = product.branch;
  return roundToCents(quantity * (isCase ? (box?.price ?? 0) : regularPrice));
}

/** Returns the tax on the price of a line, either on top of the price or included in it. A deposit isn't taxed. */
export function taxOn({ product, isCase, quantity }: Wanted, price: number, isOnTop: boolean): number {
  const { taxAmount = 0, linkedProductPrice = 0, case: box } = product.branch;
  const taxed = price - linkedProductPrice * quantity * (isCase ? (box?.items ?? 1) : 1);
  return roundToCents(isOnTop ? taxed * taxAmount : taxed - taxed / (1 + taxAmount));
}

/**
 * Returns what the shopper has to put into the cart to get the promotion once: a number of pieces, including a free or
 * cheaper one, or an amount of money.
 */
const neededForReward = ({ buy, type }: Offer['reward']): number => ([1, 4].includes(type) ? buy + 1 : buy);

/**
 * Returns the prices of the pieces that count for the promotion, the highest first. Pieces beyond its limit don't
 * count.
 */
function countedPrices(offer: Offer, lines: Wanted[]): number[] {
  const prices = lines.flatMap(line =>
    Array<number>(Math.floor(line.quantity)).fill(line.product.branch.regularPrice!),
  );
  return prices.sort((a, b) => b - a).slice(0, (offer.special.limit ?? Infinity) * neededForReward(offer.reward));
}

/**
 * Returns the discount of a promotion on these lines. Weighed products only get a discount that needs no second piece.
 */
function discountOn(offer: Offer, lines: Wanted[]): number {
  const weighed = offer.reward.buy === 1 ? lines.filter(({ product }) => product.isWeighable) : [];
  const counted = lines.filter(({ product }) => !product.isWeighable);
  const perKilogram = ({ product }: Wanted) => offer.reward.off([product.branch.regularPrice!]);
  return weighed.reduce(
    (sum, line) => sum + perKilogram(line) * line.quantity,
    offer.reward.off(countedPrices(offer, counted)),
  );
}

/**
 * Returns the discount on a gift. One piece gets cheaper each time that the shopper has spent enough on the special.
 */
function giftDiscount({ products, reward }: Offer, lines: Wanted[], { product, quantity }: Wanted): number {
  const pieces = Math.min(quantity, Math.floor(spentOn(products, lines) / reward.buy));
  return roundToCents(pieces * (product.branch.regularPrice! - reward.gift.total));
}

const linesWith = (products: Product[], lines: Wanted[]) =>
  lines.filter(({ isCase, product }) => !isCase && products.includes(product));
const spentOn = (products: Product[], lines: Wanted[]) =>
  linesWith(products, lines).reduce((sum, line) => sum + fullPrice(line), 0);

/** Returns the offer and discount of each line on a certain day. A line gets the discount of only one offer. */
export function discountsByLine(offers: Offer[], lines: Wanted[], day: Date) {
  const granted = new Map<Wanted, { offer: Offer; discount: number }>();
  const isOn = ({ special }: Offer) => new Date(special.startDate) <= day && day < new Date(special.endDate);
  for (const offer of offers.filter(isOn)) {
    for (const gift of linesWith(offer.gifts, lines)) {
      const discount = giftDiscount(offer, lines, gift);
      if (discount) granted.set(gift, { offer, discount });
    }
    const taking = linesWith(offer.products, lines).filter(line => !granted.has(line));
    const whole = roundToCents(discountOn(offer, taking));
    if (!whole) continue;
    const price = taking.reduce((sum, line) => sum + fullPrice(line), 0);
    let left = whole;
    taking.forEach((line, at) => {
      const share = at === taking.length - 1 ? left : roundToCents((whole * fullPrice(line)) / price);
      left = roundToCents(left - share);
      granted.set(line, { offer, discount: share });
    });
  }
  return granted;
}

/**
 * Returns the discounts of a line, which the app calls "gifts". `now` contains today's discounts. `then` contains those
 * of the day for which the app wants to know the price. The app calls these "potential".
 */
export function giftsOf(
  line: Wanted,
  now: ReturnType<typeof discountsByLine>,
  then: ReturnType<typeof discountsByLine>,
  clubs: number[],
): GiftAmounts & { gifts: Gift[] } {
  const discountFor = (granted: ReturnType<typeof discountsByLine>, wanted: 'all' | 'club' | 'stranger') => {
    const { offer, discount = 0 } = granted.get(line) ?? {};
    const club = offer?.special.loyaltyClubsIds ?? [];
    const kind = !club.length ? 'all' : club.some(id => clubs.includes(id)) ? 'club' : 'stranger';
    return kind === wanted ? discount : 0;
  };
  const { offer, discount } = now.get(line) ?? {};
  const { id, loyaltyClubsIds: loyalty, endDate } = offer?.special ?? {};
  const isGranted = !!discount && !discountFor(now, 'stranger');
  return {
    gifts: isGranted ? [{ promotion: { id, localId: String(id), loyalty, endDate }, discount, isGlobal: false }] : [],
    totalGifts: discountFor(now, 'all'),
    totalClubsGifts: discountFor(now, 'club'),
    totalGiftsPotential: discountFor(then, 'all'),
    totalClubsGiftsPotential: discountFor(then, 'club'),
    totalSimulateClubsGifts: discountFor(now, 'stranger'),
    totalSimulateClubsGiftsPotential: discountFor(then, 'stranger'),
  };
}

/**
 * Returns for each offer how much the cart still needs to get it. Leaves out specials that have no products in the
 * cart, or that need no second piece.
 */
export function reminders(offers: Offer[], lines: Wanted[]): Record<number, SpecialReminder> {
  const reminder = ({ special, reward, products, gifts, coupon }: Offer): [number, SpecialReminder][] => {
    const taking = linesWith(products, lines);
    if (!coupon && (!taking.length || reward.buy === 1)) return [];
    const bought = reward.amount ? spentOn(products, lines) : taking.reduce((sum, line) => sum + line.quantity, 0);
    const whole = neededForReward(reward);
    const missing = whole - (bought % whole);
    const isUsedUp = bought >= whole * (special.limit ?? Infinity);
    const remaining = isUsedUp || (bought && missing === whole) ? 0 : roundToCents(missing);
    const isAwarded = bought >= whole;
    const { description, names = {} } = special;
    return [
      [
        special.id,
        {
          awarded: isAwarded,
          localId: String(special.id),
          showProductsFrom: reward.gift.product && isAwarded ? 'gifts' : coupon && !isAwarded ? 'purchases' : undefined,
          isUsedRemainder: lines.some(line => gifts.includes(line.product)),
          isBuyAndGetType: !!reward.gift.product,
          purchaseType: reward.amount ? 2 : 1,
          remaining,
          names: Object.fromEntries(Object.entries(names).map(([language, { name = '' }]) => [language, name])),
          description,
        },
      ],
    ];
  };
  return Object.fromEntries(offers.flatMap(reminder));
}
