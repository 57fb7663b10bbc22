import type { Market } from './market.ts';
import { findPlaces, positionOf } from './places.ts';
import type { Product } from './products.ts';
import type { Shopper } from './users.ts';

const POUND = 0.45359237;
/** Ids of the departments that sell food, which is free of tax and can be paid with food stamps. */
const FOOD = [100, 200, 300, 400, 500, 600, 700, 800];
const DEPOSIT = 0.1;

/** Converts a price to dollars, such as ₪14.90 to $4.99. */
const price = (shekels: number): number => (shekels ? Math.max(0.19, cents(Math.ceil(shekels / 0.3) / 10 - 0.01)) : 0);
const cents = (amount: number) => Math.round(amount * 100) / 100;

/**
 * Michigan: prices in dollars, weights in pounds, a sales tax on top of the prices, and a deposit of ten cents a
 * bottle.
 */
export const american: Market = {
  price,
  settle({ products, drawings }, shoppers) {
    products.forEach(sell);
    for (const drawing of drawings.values()) if (drawing.brand === 'Green Basket') drawing.brand = 'Heron Market';
    shoppers.forEach(moveHere);
  },
};

function sell(product: Product): void {
  const { branch, department, isWeighable, weight } = product;
  const { packQuantity, linkedProductPrice: deposit = 0 } = branch;
  const amount = isWeighable ? POUND : 1;
  branch.regularPrice = price(branch.regularPrice! * amount);
  branch.salePrice &&= price(branch.salePrice * amount);
  branch.packPrice = packQuantity && cents(packQuantity * branch.regularPrice);
  if (branch.case) branch.case.price = price(branch.case.price!);
  if (deposit) branch.linkedProductPrice = cents((deposit / 0.3) * DEPOSIT);
  if (isWeighable && weight) product.weight = cents(weight / POUND);
  const isFood = FOOD.includes(department?.id ?? 0) && !branch.ageRestriction;
  branch.taxAmount = isFood || !department ? 0 : 0.06;
  branch.isEbtEligible = branch.isEbtCashEligible = isFood;
}

/** New addresses for the sample shoppers, by the Israeli cities in their usual addresses. */
const homes: Partial<Record<string, [street: string, city: string, zipCode: string]>> = {
  'Tel Aviv': ['Packard St', 'Ann Arbor', '48104'],
  'Ramat Gan': ['Michigan Ave', 'Ypsilanti', '48197'],
  Haifa: ['Capitol Ave', 'Lansing', '48933'],
};

function moveHere(shopper: Shopper): void {
  for (const address of shopper.addresses ?? []) {
    const [street, city, zipCode] = homes[address.city!]!;
    const text1 = `${address.houseNumber} ${street}`;
    const at = positionOf(findPlaces(`${text1}, ${city}`)[0]);
    Object.assign(address, { text1, street, city, zipCode, country: 'United States', countryCode: 'US', ...at });
    shopper.areaName = city;
  }
  for (const phone of shopper.phones ?? []) {
    Object.assign(phone, { phoneNumber: `734${phone.phoneNumber!.slice(-7)}`, countryCode: '1' });
  }
}
