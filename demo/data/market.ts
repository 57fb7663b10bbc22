import type { Catalog } from './products.ts';
import type { Shopper } from './users.ts';

/** How the products, prices and shoppers of the sample data change in another country. */
export interface Market {
  /** Converts a price from shekels to the country's currency. */
  price(shekels: number): number;
  settle?(catalog: Catalog, shoppers: Shopper[]): void;
}

export const home: Market = { price: shekels => shekels };
