import type { Catalog } from './products.ts';
import type { Shopper } from './users.ts';

/** What is different in another country: the prices, and maybe the sample products and shoppers. */
export interface Market {
  /** Converts a price from shekels to the country's currency. */
  price(shekels: number): number;
  settle?(catalog: Catalog, shoppers: Shopper[]): void;
}

export const home: Market = { price: shekels => shekels };
