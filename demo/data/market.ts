import type { Catalog } from './products.ts';
import type { Shopper } from './users.ts';

/** What a retailer's country changes in what the sample retailers sell, and to whom. */
export interface Market {
  /** What something costs there that costs so many shekels. */
  price(shekels: number): number;
  settle?(catalog: Catalog, shoppers: Shopper[]): void;
}

export const home: Market = { price: shekels => shekels };
