import { type Retailer, createRetailer } from './data/retailer.ts';
import type { Ticket } from '../src/app/account/types.ts';
import { type Shopper, shoppers } from './data/users.ts';
import type { DemoOptions } from './server.ts';

/** What one running back end remembers. Files of routes add the records that they work on. */
export interface State {
  retailer: Retailer;
  /** The time in the shop, which a test may set. */
  now(): Date;
  /** Ids of the delivery slots that are full. */
  takenSlots: Set<number>;
  shoppers: Shopper[];
  /** The shoppers' ids by their login tokens. */
  sessions: Map<string, number>;
  /** By shopper. */
  tickets: Map<number, Ticket[]>;
  attachments: { type: string; content: Buffer }[];
}

export function createState({ settings, retailer, now }: DemoOptions): State {
  const ahead = now ? now.getTime() - Date.now() : 0;
  return {
    retailer: createRetailer(settings, retailer),
    now: () => new Date(Date.now() + ahead),
    takenSlots: new Set(),
    shoppers: shoppers(),
    sessions: new Map(),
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
  };
}
