import { type HomeComponent, homeComponents } from './data/home.ts';
import { home as homeMarket } from './data/market.ts';
import { type Catalog, productNamed, readCatalog } from './data/products.ts';
import type { Cart } from './cart.ts';
import { type PlacedOrder, createOrders } from './data/orders.ts';
import { type Recipe, createRecipes } from './data/recipes.ts';
import { type Retailer, createRetailer } from './data/retailer.ts';
import type { Ticket } from '../src/app/account/types.ts';
import { type Shopper, shoppers } from './data/users.ts';
import { type Offer, createCoupons, createOffers } from './data/specials.ts';
import type { ShopList } from './lists.ts';
import type { DemoOptions } from './server.ts';

/** The data of a running back end, which exists only in memory. */
export interface State extends Catalog {
  retailer: Retailer;
  /** The blocks of the home screen. */
  homeComponents: HomeComponent[];
  /** This week's specials with their products. */
  specials: Offer[];
  coupons: Offer[];
  recipes: Recipe[];
  /** The ids of the products that each shopper has bought. Always empty so far. */
  bought: Record<number, number[]>;
  shopLists: (ShopList & { owner: number })[];
  /** Returns the back end's time. That is the real time, unless a test has started the back end with another one. */
  now(): Date;
  /** The carts by their ids. */
  carts: Map<number, Cart>;
  /** Placed orders, each shopper's newest last. */
  orders: PlacedOrder[];
  /** Ids of the delivery slots that are full. */
  takenSlots: Set<number>;
  /** Ids of the products that a branch doesn't sell, by the id of the branch. */
  notSoldAt: Map<number, Set<number>>;
  /** How much of each product has been ordered, by `productId`. */
  sold: Map<number, number>;
  shoppers: Shopper[];
  /** Tokens of cancelled payments, which can't pay for an order. */
  releasedTokens: Set<string>;
  /** The shoppers' ids by their login tokens. */
  sessions: Map<string, number>;
  /** The latest one-time code for each phone number or email address. */
  codes: Map<string, string>;
  /** Support requests by the id of the shopper. */
  tickets: Map<number, Ticket[]>;
  /** Whether the phone app is too old and must be updated. */
  mustUpdate?: boolean;
  attachments: { type: string; content: Buffer }[];
}

/** Names of the products that the sample shoppers buy every week. */
export const weekly = ['Tomatoes', 'Cucumbers', 'Fresh milk 3%', 'Cottage cheese 5%', 'Eggs, large, dozen', 'Bananas'];

export function createState({ settings, retailer, now, market = homeMarket, home = [] }: DemoOptions): State {
  const ahead = now ? now.getTime() - Date.now() : 0;
  const clock = () => new Date(Date.now() + ahead);
  const catalog = readCatalog();
  const people = shoppers();
  market.settle?.(catalog, people);
  const shop = createRetailer(settings, retailer);
  return {
    retailer: shop,
    homeComponents: [...home, ...homeComponents],
    carts: new Map(),
    takenSlots: new Set(),
    notSoldAt: new Map(),
    sold: new Map(),
    releasedTokens: new Set(),
    shoppers: people,
    orders: createOrders(catalog, people, clock(), !shop['isRegularPriceWithTax']),
    sessions: new Map(),
    codes: new Map(),
    tickets: new Map([
      [
        501,
        [
          {
            id: 9,
            subject: 'A broken egg',
            createdDate: '2025-11-03T09:12:00',
            statusId: 2,
            comments: [
              { comment: 'One egg of the dozen was broken.', commentById: 501, dbDate: '2025-11-03T09:12:00' },
            ],
          },
        ],
      ],
    ]),
    attachments: [],
    ...catalog,
    specials: createOffers(catalog, clock(), market),
    coupons: createCoupons(catalog, clock(), market),
    recipes: createRecipes(catalog.products),
    bought: {},
    shopLists: [
      {
        id: 1,
        owner: 501,
        name: 'Every week',
        creationDate: '2025-10-12T09:00:00.000Z',
        items: weekly.map(name => ({ productId: productNamed(catalog.products, name).productId, quantity: 1 })),
      },
      { id: 2, owner: 501, name: 'Friday dinner', creationDate: '2025-11-20T16:30:00.000Z', items: [] },
    ],
    now: clock,
  };
}
