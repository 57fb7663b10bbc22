import type { CartLineType } from '../../src/app/cart/enums.ts';
import type { OrderStatus } from '../../src/app/orders/enums.ts';
import type { Order, OrderLine, PackageStatus } from '../../src/app/orders/types.ts';
import { DELIVERY_PRODUCTS } from './branches.ts';
import { type Catalog, type Product, productNamed } from './products.ts';
import { isWholeDay } from './slots.ts';
import type { Shopper } from './users.ts';
import { roundToCents, taxOn } from '../promotions.ts';

const DAY = 86_400_000;
const HOUR = DAY / 24;

interface Sample {
  owner: number;
  status: OrderStatus;
  /** The day on which the order was placed, in days from today. */
  placed: number;
  /**
   * The start of the slot: its day, in days from today, and its hour. If the shop is closed on the evening of a future
   * day, the slot moves to the next day on which it isn't. Without a slot, the order comes within three business days.
   */
  slot?: [day: number, hour: number];
  area: number;
  isPickup?: boolean;
  /** Pieces or kilograms, by the name of the product. */
  basket: Record<string, number>;
  /** How much more the order costs after changes that the shopper has approved, but not yet paid. */
  approved?: number;
  /** How the store changed the order when packing it. */
  packing?: Packing;
  boxes?: PackageStatus[];
}

/** The store's changes to an order. Products are named as in `basket`. */
interface Packing {
  missing: string;
  /** A product that was out of stock, and its replacement. */
  replaced: [name: string, by: string];
  /** A line that the shopper wrote in their own words, and the product that the store chose for it. */
  wish: [text: string, by: string];
  weighed: Record<string, number>;
  added: string;
}

const boxes = (...statuses: PackageStatus['deliveryProviderStatus'][]): PackageStatus[] =>
  statuses.map((deliveryProviderStatus, at) => ({ deliveryProviderStatus, boxRequestReference: `GB${70_412 + at}IL` }));

/** Values of `status`: NEW 1, DELIVERED 3, CANCELLED 4, PROCESSING 6, WAITING_FOR_CONFIRMATION 117. */
const samples: Sample[] = [
  {
    owner: 501,
    status: 3,
    placed: -52,
    slot: [-51, 10],
    area: 101,
    basket: { 'Fresh milk 3%': 2, 'Challah for Shabbat': 2, Bananas: 1.12, 'Turkish coffee with cardamom': 1 },
  },
  {
    owner: 501,
    status: 4,
    placed: -31,
    slot: [-30, 18],
    area: 101,
    basket: { 'Espresso beans, dark roast': 2, 'Labneh with olive oil': 1 },
  },
  {
    owner: 501,
    status: 3,
    placed: -16,
    slot: [-15, 12],
    area: 105,
    isPickup: true,
    basket: { 'Chicken breast fillet': 1.8, 'Hummus with whole chickpeas': 2, 'Pita, pack of ten': 1, Lemons: 0.6 },
  },
  {
    owner: 501,
    status: 3,
    placed: -8,
    slot: [-7, 16],
    area: 101,
    basket: {
      Tomatoes: 1.2,
      Cucumbers: 0.88,
      'Cottage cheese 5%': 3,
      'Eggs, large, dozen': 1,
      'Sliced white bread': 1,
      'Challah for Shabbat': 1,
    },
    packing: {
      missing: 'Challah for Shabbat',
      replaced: ['Cottage cheese 5%', 'Labneh with olive oil'],
      wish: ['A pot of fresh herbs for the window', 'Basil in a pot'],
      weighed: { Tomatoes: 1.28, Cucumbers: 0.81 },
      added: 'Lemons',
    },
    boxes: boxes(9),
  },
  {
    owner: 502,
    status: 6,
    placed: -1,
    slot: [0, 20],
    area: 102,
    basket: { 'Coffee capsules, lungo': 6, 'Fresh milk 1%': 8, Bananas: 3.2 },
    boxes: boxes(7),
  },
  {
    owner: 503,
    status: 117,
    approved: 17.8,
    placed: -3,
    area: 201,
    basket: { 'Extra virgin olive oil, cold pressed': 2, 'Tuna in olive oil': 3 },
    boxes: boxes(8, 8, 7),
  },
  {
    owner: 501,
    status: 1,
    placed: 0,
    slot: [2, 10],
    area: 101,
    basket: {
      Tomatoes: 1.5,
      Cucumbers: 1.1,
      'Fresh milk 3%': 2,
      'Eggs, large, dozen': 1,
      'Sourdough with rye': 1,
      Strawberries: 2,
    },
  },
];

/** An order as the back end stores it, with fields that the app doesn't receive. */
export interface PlacedOrder extends Order {
  userId: number;
  boxes: PackageStatus[];
  /** The token in the link by which the shopper pays for the store's changes. Removed when they are paid. */
  confirmationToken?: string;
}

/** Returns the order as the app receives it. */
export const shown = ({ boxes: _, confirmationToken: __, ...order }: PlacedOrder): Order => order;

/** Returns the orders of the sample shoppers, each shopper's newest last. */
export function createOrders(
  { products }: Catalog,
  shoppers: Shopper[],
  now: Date,
  isTaxOnTop: boolean,
): PlacedOrder[] {
  const today = Math.floor(now.getTime() / DAY) * DAY;
  const at = (day: number, hour: number): string => {
    const date = new Date(today + day * DAY + hour * HOUR);
    return day <= 0 || isWholeDay(date.getUTCDay()) ? date.toISOString() : at(day + 1, hour);
  };
  return samples.map(
    ({ owner, status, placed, slot, area, isPickup, basket, approved, packing, boxes = [] }, index) => {
      const { addresses, creditCards } = shoppers.find(({ id }) => id === owner)!;
      const { text1 = '', city = '', zipCode } = addresses![0];
      const id = 48_200 + index * 37;
      let lines = Object.entries(basket).map(([name, quantity], at) =>
        lineOf(productNamed(products, name), quantity, id * 100 + at),
      );
      const fee = products.find(each => each.id === DELIVERY_PRODUCTS.scheduled)!;
      if (!isPickup) lines.push(lineOf(fee, 1, id * 100 + 99, 2));
      const isDone = status === 2 || status === 3;
      for (const line of lines) if (isDone) line.actualQuantity = line.quantity;
      if (packing) lines = pack(lines, packing, name => productNamed(products, name));
      lines.forEach((line, at) => (line.index = lines.length - at));
      const totalTax = taxOf(lines, isTaxOnTop);
      const prices = lines.reduce((all, { totalPrice = 0 }) => all + totalPrice, 0);
      const totalAmount = roundToCents(isTaxOnTop ? prices + totalTax : prices);
      return {
        id,
        userId: owner,
        cartId: 5000 + index,
        branchId: area < 200 ? 1 : 2,
        branchAreaId: area,
        branchDeliveryTypeId: isPickup ? 2 : 1,
        branchAreaTypeId: isPickup ? 5 : 1,
        timePlaced: new Date(Math.min(now.getTime() + placed * DAY, now.getTime() - HOUR / 4)).toISOString(),
        deliveryTimeTypeId: slot ? 1 : 3,
        ...(slot
          ? { shippingTimeFrom: at(...slot), shippingTimeTo: at(slot[0], slot[1] + 2) }
          : { deliveryTimeDaysRange: 3, shippingTimeFrom: at(placed, 0) }),
        statusId: status,
        aisleStatuses: [],
        isCustomerEditBlocked: false,
        substitutePreferences: 1,
        fixedAddress: isPickup ? 'Dizengoff St 120, Tel Aviv' : `${text1}, ${city}`,
        addressText: text1,
        city,
        zipCode,
        itemsCount: Object.keys(basket).length,
        totalAmount,
        totalTax,
        deliveryFee: isPickup ? 0 : fee.branch.regularPrice,
        initialCheckoutCharge: roundToCents(totalAmount - (approved ?? 0)),
        confirmationToken: approved ? 'approved' : undefined,
        overallCharged: isDone ? totalAmount : undefined,
        amountCharged: isDone ? totalAmount : undefined,
        paymentData: {
          mainPayment: {
            paymentMethodId: 2,
            lastFourDigits: creditCards?.[0]?.lastFourDigits ?? '4242',
            initialAmount: totalAmount,
            amountCharged: isDone ? totalAmount : null,
          },
          secondaryPayments: [],
        },
        lines,
        boxes,
      };
    },
  );
}

/** Returns the lines of an order after the store has packed it. */
function pack(ordered: OrderLine[], packing: Packing, find: (name: string) => Product): OrderLine[] {
  const { missing, weighed } = packing;
  let next = ordered[0].id + 50;
  const instead = ({ id }: OrderLine, name: string): OrderLine => ({
    ...lineOf(find(name), 1, next++),
    substituteId: id,
    substitute: true,
    actualQuantity: 1,
  });
  const [text, herb] = packing.wish;
  const wish: OrderLine = { id: next++, type: 1, name: text, isPseudo: true, quantity: 1, status: 5 };
  const lines = ordered.flatMap(line => {
    const { name = '', regularPrice, totalPrice } = line;
    const changed: OrderLine = { ...line, originalPrice: regularPrice, originalTotalPrice: totalPrice };
    const kilograms = weighed[name];
    if (kilograms) {
      const { totalPrice } = lineOf(line.product as Product, kilograms, line.id);
      return [{ ...changed, actualQuantity: kilograms, totalPrice }];
    }
    const nothing = { ...changed, actualQuantity: 0, totalPrice: 0 };
    if (name === missing) return [{ ...nothing, status: 3 as const }];
    if (name !== packing.replaced[0]) return [changed];
    return [{ ...nothing, status: 5 as const, originalProductId: line.productId }, instead(line, packing.replaced[1])];
  });
  const added = lineOf(find(packing.added), 0.36, next++);
  return [...lines, wish, instead(wish, herb), { ...added, actualQuantity: 0.36 }];
}

/**
 * Returns the tax on all lines, either on top of their prices or included in them. Leaves out tax that is included in
 * the delivery fee, because the fee is shown separately.
 */
export const taxOf = (lines: OrderLine[], isOnTop: boolean): number =>
  roundToCents(
    lines.reduce((all, { product, isCase = false, quantity = 0, totalPrice = 0, type }) => {
      if (!product || (type === 2 && !isOnTop)) return all;
      return all + taxOn({ product: product as Product, isCase, quantity }, totalPrice, isOnTop);
    }, 0),
  );

/** Returns a line as the shopper ordered it, before the store packs the order. */
export function lineOf(product: Product, quantity: number, id: number, type: CartLineType = 1): OrderLine {
  const { regularPrice = 0, salePrice, taxAmount = 0 } = product.branch;
  const totalPrice = roundToCents((salePrice ?? regularPrice) * quantity);
  const category = product.family.categoriesPaths?.[0][0];
  return {
    id,
    type,
    product,
    productId: product.productId,
    name: product.names[2].short,
    isPseudo: false,
    isCase: false,
    categoryId: category?.id,
    categoryName: category?.names?.[2],
    quantity,
    weighableProductUnits:
      product.isWeighable && product.weight ? Math.max(1, Math.round(quantity / product.weight)) : undefined,
    regularPrice,
    totalPrice,
    taxAmount,
    isLineWithSale: !!salePrice,
    status: 1,
    comments: '',
  };
}
