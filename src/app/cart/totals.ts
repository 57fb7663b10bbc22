import { PRODUCT_TAG_TYPES } from '../product/enums';
import { isProductTagRelationActive } from '../product/product-tag';
import { roundCurrency } from '../frame/filters/currency';
import { CART_LINE_TYPES, CartLineType, PROMOTION_ID } from './enums';
import { isActiveProductLine, keyByLine } from './line';
import { AMOUNT_FORMS, untaxedPart } from './price';
import type { Amounts, CartLine, CartLocals, CartTotals, TagTypes, Totals } from './types';

/** A discount that is shown as employee savings: its percentage, its maximum amount, and the departments without it. */
export interface MultiPass {
  multiPassDiscount: number;
  multiPassObligo: number;
  multiPassNoDiscountDepartments: number[];
}

const { PRODUCT, DELIVERY, COUPON, REGISTER_LOYALTY, SERVICE_FEE } = CART_LINE_TYPES;
/**
 * The types of lines that the cart's `finalPriceWithTax` includes. REGISTER_LOYALTY is a club membership, which is paid
 * with the order.
 */
const IN_TOTAL: readonly CartLineType[] = [PRODUCT, COUPON, REGISTER_LOYALTY];
/** The types of lines whose prices the shopper has to pay. */
const CHARGED: readonly CartLineType[] = [...IN_TOTAL, SERVICE_FEE, DELIVERY];

/**
 * The fields of the totals (`sum`), each with the field of the lines that it adds up (`amount`). Built only once,
 * because totals are calculated at every tap on "+".
 */
const SUMS = AMOUNT_FORMS.flatMap(
  form =>
    [
      { sum: `price${form}`, amount: `totalPrice${form}` },
      { sum: `gifts${form}`, amount: `totalGifts${form}` },
      { sum: `clubsGifts${form}`, amount: `totalClubsGifts${form}` },
      { sum: `simulateClubsGifts${form}`, amount: `totalSimulateClubsGifts${form}` },
    ] as const,
);
const FINAL = AMOUNT_FORMS.map(form => `finalPrice${form}` as const);

const zeroAmounts = <Name extends string>(name: Name) =>
  Object.fromEntries(AMOUNT_FORMS.map(form => [name + form, 0])) as Amounts<Name>;

const zeros: Totals = {
  ...zeroAmounts('price'),
  ...zeroAmounts('gifts'),
  ...zeroAmounts('clubsGifts'),
  ...zeroAmounts('simulateClubsGifts'),
  ...zeroAmounts('finalPrice'),
  lines: 0,
  actualLines: 0,
  coupons: 0,
  priceWithoutPromotionProductsForView: 0,
  multiPassGift: 0,
  tax: 0,
  markup: 0,
};

/** Returns totals of 0, marked as being calculated. */
export const emptyTotals = (): CartTotals => ({
  ...zeros,
  deliveryCost: { ...zeros },
  serviceFee: { ...zeros },
  calculating: true,
});

/** Calculates the totals, and sets the final prices of the lines. The order of the lines affects the rounding. */
export function updateLinesAndCalculateTotals(lines: CartLine[], locals: CartLocals, multiPass: MultiPass): CartTotals {
  const total = emptyTotals();
  const fees: Partial<Record<CartLineType, Totals>> = {
    [DELIVERY]: total.deliveryCost,
    [SERVICE_FEE]: total.serviceFee,
  };

  for (const line of lines) {
    const record = fees[line.type] ?? total;
    line.id = keyByLine(line);
    countLine(line, record);
    addColleagueGifts(line, record);

    const charged = applyTaxAndGetCharge(line, locals);
    for (const { sum, amount } of SUMS) {
      // Skips sums that stay 0, because most carts have few gifts, and this runs at every tap on "+".
      if (record[sum] || line[amount]) record[sum] = roundCurrency(record[sum]) + (line[amount] || 0);
    }
    line.finalPriceWithTax = line.priced.finalPriceWithTax;
    for (const sum of FINAL) {
      // Leaves products that are out of stock out of these sums, except the one without tax. The total's
      // `finalPriceWithTax` includes them, too, because it is calculated again below.
      if (line.isProductOutOfStock && sum !== 'finalPriceWithoutTax') continue;
      record[sum] = roundCurrency(record[sum] + (line[sum] || 0));
    }
    addClubGifts(line, record);

    line.finalPriceWithoutTax = roundCurrency(line.finalPriceWithoutTax);
    line.totalPriceMarkup = roundCurrency(line.priced.totalPriceMarkup);
    line.finalPriceWithTaxForEbtEligibility = charged;
    line.finalPriceWithTax = IN_TOTAL.includes(line.type) ? charged : 0;
    if (CHARGED.includes(line.type)) record.tax += roundCurrency(charged - line.finalPriceWithoutTax) || 0;
    record.markup += line.totalPriceMarkup;
    if (!line.gifts.some(gift => !gift.isGlobal)) {
      record.priceWithoutPromotionProductsForView += line.totalPriceForView;
    }
  }

  total.finalPriceWithTax = lines.reduce((sum, line) => sum + (line.finalPriceWithTax || 0), 0);
  deductMultiPass(total, lines, multiPass);
  total.crossProductTagTypes = updateTagTypes(lines);
  total.calculating = false;
  return total;
}

function countLine(line: CartLine, record: Totals): void {
  if (line.type === COUPON) {
    record.coupons++;
  } else {
    record.actualLines++;
    if (line.quantity) record.lines++;
  }
}

/**
 * Adds up the discounts of promotions for the retailer's employees. Also enters the id of such a promotion among its
 * loyalty clubs, because `addClubGifts` counts only promotions that belong to a club.
 */
function addColleagueGifts(line: CartLine, record: Totals): void {
  for (const { promotion, discount } of line.gifts) {
    const { localId } = promotion;
    if (!localId?.toLowerCase().includes(PROMOTION_ID.COLLEAGUE)) continue;
    promotion.loyalty ??= [];
    if (!promotion.loyalty.includes(localId)) promotion.loyalty.push(localId);
    for (const form of AMOUNT_FORMS) {
      record[`colleague${form}`] = roundCurrency(record[`colleague${form}`] ?? 0) + discount;
    }
  }
}

function addClubGifts(line: CartLine, record: Totals): void {
  const club = line.gifts.flatMap(({ promotion }) => promotion.loyalty ?? []).at(0);
  if (club === undefined || !line.totalClubsGifts) return;
  const gifts = ((record.loyaltyClubs ??= {})[club] ??= zeroAmounts('clubGifts'));
  for (const form of AMOUNT_FORMS) gifts[`clubGifts${form}`] += line[`totalClubsGifts${form}`];
}

/** Sets the line's price without tax, and returns the amount to charge, with tax. */
function applyTaxAndGetCharge(line: CartLine, { isRegularPriceWithTax }: CartLocals): number {
  const { taxAmount = 0 } = line.product.branch ?? {};
  const { finalPriceWithTax, finalPriceWithoutTax, totalPriceMarkup } = line.priced;
  // `finalPriceWithoutTax` doesn't contain the retailer's markup. Adds it, so that price and tax add up to the charge.
  const markup = totalPriceMarkup - line.totalGiftsMarkup - line.totalClubsGiftsMarkup;
  // `priceLine` has deducted tax from the whole price. But a part of it, such as a deposit, isn't taxed. Adds back the
  // tax that was deducted from this part.
  const share = isRegularPriceWithTax ? untaxedPart(line) * (taxAmount / (1 + taxAmount)) : 0;
  line.finalPriceWithoutTax = finalPriceWithoutTax + markup + share;
  if (!CHARGED.includes(line.type)) return 0;
  const untaxedGifts = line.gifts.filter(gift => gift.isTaxable === false);
  return roundCurrency(untaxedGifts.reduce((sum, { discount }) => sum + discount * taxAmount, finalPriceWithTax));
}

/**
 * Deducts the employee savings (see `MultiPass`) from the totals. Products that are out of stock have none, because
 * they are removed before the checkout.
 */
function deductMultiPass(total: CartTotals, lines: CartLine[], multiPass: MultiPass): void {
  const { multiPassDiscount, multiPassObligo, multiPassNoDiscountDepartments: excluded } = multiPass;
  if (!multiPassDiscount || !multiPassObligo || !total.finalPriceForView) return;
  const isExcluded = ({ isProductOutOfStock, product }: CartLine) =>
    isProductOutOfStock || excluded.some(id => id === product.department?.id);
  const counted = lines.filter(line => line.type !== COUPON && !isExcluded(line));
  const discounted = counted.filter(({ type }) => IN_TOTAL.includes(type));
  const sum = (some: CartLine[], amount: (line: CartLine) => number) =>
    some.reduce((all, line) => all + roundCurrency(amount(line)), 0);

  // Fees aren't discounted, but count towards the highest savings. If some products have no discount, less than the
  // highest savings is deducted.
  const isCapped = (sum(counted, line => line.finalPriceForView) * multiPassDiscount) / 100 > multiPassObligo;
  const part = isCapped ? Math.min(1, multiPassObligo / total.finalPriceForView) : multiPassDiscount / 100;

  // Each amount is rounded, so that the rows of a summary add up to its total.
  const savedOf = (all: number) => all - roundCurrency(all * (1 - part));
  total.multiPassGift = savedOf(sum(discounted, line => line.finalPriceForView));
  total.finalPriceForView -= total.multiPassGift;
  const saved = savedOf(sum(discounted, line => line.finalPriceWithTax));
  const savedTax = roundCurrency(sum(discounted, line => line.finalPriceWithTax - line.finalPriceWithoutTax) * part);
  total.finalPriceWithTax -= saved;
  total.tax -= savedTax;
  total.finalPriceWithoutTax -= saved - savedTax;
}

/** Sets on each product line the types of the product's tags. Returns the types that all these lines have in common. */
function updateTagTypes(lines: CartLine[]): TagTypes {
  const active = lines.filter(isActiveProductLine);
  const counts: Record<number, number> = {};
  for (const line of active) {
    if (!line.product.productTagsData) continue;
    line.productTagTypes = {};
    for (const relation of line.product.productTagsData) {
      const type = relation.typeId || PRODUCT_TAG_TYPES.SIMPLE;
      if (type in line.productTagTypes || !isProductTagRelationActive(relation)) continue;
      line.productTagTypes[type] = true;
      counts[type] = (counts[type] ?? 0) + 1;
    }
  }
  const shared: TagTypes = active.length ? { none: true } : {};
  for (const type in counts) if (counts[type] === active.length) shared[type] = Number(type);
  return shared;
}

/** Whether a tag type was added or removed. */
export const areTagTypesChanged = (now: TagTypes, before: TagTypes = {}): boolean =>
  Object.keys(now).length !== Object.keys(before).length || Object.keys(before).some(type => !(type in now));
