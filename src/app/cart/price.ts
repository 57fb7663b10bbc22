import { isUnitsWeighable } from '../product/sale-unit';
import type { AmountForm, CartLine, CartLocals } from './types';

export const AMOUNT_FORMS: readonly AmountForm[] = [
  'WithTax',
  'WithoutTax',
  'ForView',
  'WithTaxPotential',
  'WithoutTaxPotential',
  'ForViewPotential',
];

type TaxLocals = Pick<CartLocals, 'includeTaxInPrice' | 'isRegularPriceWithTax'>;

type Amount = 'totalPrice' | 'totalGifts' | 'totalClubsGifts' | 'totalSimulateClubsGifts';

const fieldNames = <Name extends Amount | 'finalPrice'>(name: Name) =>
  Object.fromEntries([...AMOUNT_FORMS, 'Markup', 'MarkupPotential'].map(form => [form, name + form])) as {
    [Form in AmountForm | 'Markup' | 'MarkupPotential']: `${Name}${Form}`;
  };

/** The names of the fields for each amount. Built only once, because lines are priced at every tap. */
const FIELDS = {
  totalPrice: fieldNames('totalPrice'),
  totalGifts: fieldNames('totalGifts'),
  totalClubsGifts: fieldNames('totalClubsGifts'),
  totalSimulateClubsGifts: fieldNames('totalSimulateClubsGifts'),
  finalPrice: fieldNames('finalPrice'),
};

const isShownWithTax = ({ includeTaxInPrice, isRegularPriceWithTax }: TaxLocals): boolean =>
  typeof includeTaxInPrice === 'boolean' ? includeTaxInPrice : !!isRegularPriceWithTax;

/** Calculates all prices of a line from its product, quantity and promotions, and sets them on the line. */
export function priceLine(line: CartLine, locals: TaxLocals): void {
  const price = basePrice(line);
  setAmountVariants(line, 'totalGifts', line.totalGifts, line.totalGiftsPotential, locals);
  setAmountVariants(line, 'totalClubsGifts', line.totalClubsGifts, line.totalClubsGiftsPotential, locals);
  setAmountVariants(line, 'totalPrice', price, price, locals);
  const { totalSimulateClubsGifts: simulated, totalSimulateClubsGiftsPotential: potential } = line;
  setAmountVariants(line, 'totalSimulateClubsGifts', simulated, potential, locals);
  const { finalPrice, totalPrice, totalGifts, totalClubsGifts } = FIELDS;
  for (const form of AMOUNT_FORMS) {
    line[finalPrice[form]] = line[totalPrice[form]] - line[totalGifts[form]] - line[totalClubsGifts[form]];
  }
  const { finalPriceWithTax, finalPriceWithoutTax, totalPriceMarkup } = line;
  line.priced = { finalPriceWithTax, finalPriceWithoutTax, totalPriceMarkup };
}

/** Removes the promotions from a line. */
export function clearGifts(line: CartLine): void {
  line.gifts = [];
  line.totalGifts = line.totalClubsGifts = line.totalGiftsPotential = line.totalClubsGiftsPotential = 0;
}

function basePrice({ product, quantity, isCase, isPseudo, isCouponPriceZero, soldBy }: CartLine): number {
  const { branch } = product;
  if (isPseudo || !branch || (product.isCoupon && String(isCouponPriceZero) === 'true')) return 0;
  if (branch.packPrice && branch.packQuantity) return (branch.packPrice / branch.packQuantity) * quantity;
  const unit = (isCase ? branch.case?.price : branch.regularPrice) ?? 0;
  const byUnit = !isCase && isUnitsWeighable(product) && soldBy !== 'Weight';
  return unit * (byUnit ? product.weight! : 1) * quantity;
}

/** Returns the part of the price that is never taxed, such as a deposit. */
export function untaxedPart({ product, isCase, quantity }: CartLine): number {
  const { linkedProductPrice = 0, case: box } = product.branch ?? {};
  return linkedProductPrice * ((isCase && box?.items) || 1) * quantity;
}

function setAmountVariants(line: CartLine, name: Amount, amount = 0, potential = 0, locals: TaxLocals): void {
  const { markupPercentage = 0, taxAmount = 0 } = line.product.branch ?? {};
  const tax = 1 + taxAmount;
  const markup = amount * markupPercentage;
  const untaxed = name === 'totalPrice' ? untaxedPart(line) : 0;
  const inclusive = locals.isRegularPriceWithTax;
  const withTax = inclusive ? amount + markup : (amount - untaxed + markup) * tax + untaxed;
  const withoutTax = inclusive ? amount / tax : amount;
  const withTaxPotential = inclusive ? potential : potential * tax;
  const withoutTaxPotential = inclusive ? potential / tax : potential;
  const isTaxShown = isShownWithTax(locals);

  const field = FIELDS[name];
  line[field.Markup] = markup;
  line[field.MarkupPotential] = potential * markupPercentage;
  line[field.WithTax] = withTax;
  line[field.WithoutTax] = withoutTax;
  line[field.ForView] = isTaxShown ? withTax : withoutTax + markup;
  line[field.WithTaxPotential] = withTaxPotential;
  line[field.WithoutTaxPotential] = withoutTaxPotential;
  line[field.ForViewPotential] = isTaxShown ? withTaxPotential : withoutTaxPotential;
}
