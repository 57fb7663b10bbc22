import { TestBed } from '@angular/core/testing';
import { Cart } from '../app/cart/cart';
import { GET_LOCALS } from '../app/cart/cart-lines';
import type { Product, ProductBranch } from '../app/cart/product';
import type { CartLocals, ServerCartAnswer, ServerCartRequest } from '../app/cart/types';
import { Api } from '../app/frame/api/api';
import { Config } from '../app/frame/config/config';
import { MDesign } from '../app/frame/dialogs/m-design';
import { Events } from '../app/frame/events';

/** A request for the server's cart, as the app makes it. */
export interface CartRequest {
  method?: string;
  url: string;
  params?: Record<string, unknown>;
  data?: ServerCartRequest;
}

export interface CartSetup {
  locals?: Partial<CartLocals>;
  config?: object;
  /** Answers the cart's requests. */
  answer?: (request: CartRequest) => Promise<ServerCartAnswer>;
}

/** A cart without a page around it, with what it asked the server and what it told. */
export function createCart({ locals, config, answer = async () => ({}) }: CartSetup = {}) {
  const requests: CartRequest[] = [];
  const dialog = vi.fn((_options: unknown) => Promise.resolve());
  const request = (http: CartRequest) => {
    requests.push(JSON.parse(JSON.stringify(http)));
    return answer(http);
  };
  const settings: CartLocals = { loyaltyClubIds: null, userId: null, languageId: 2, ...locals };
  const getLocals = vi.fn(async () => settings);
  TestBed.configureTestingModule({
    providers: [
      { provide: GET_LOCALS, useValue: getLocals },
      { provide: Api, useValue: { request } },
      { provide: MDesign, useValue: { dialog } },
      {
        provide: Config,
        useValue: {
          language: { id: 2 },
          retailer: { settings: {} },
          retailerHeavyTagLimitations: [],
          deliveryLineFallbackAreaId: 101,
          getBranchArea: () => undefined,
          waitForInit: async () => true,
          ...config,
        },
      },
    ],
  });
  const events = TestBed.inject(Events);
  const told: [string, unknown][] = [];
  const { emit } = events;
  events.emit = ((name: string, payload: unknown) => {
    told.push([name, payload]);
    emit.call(events, name as never, payload as never);
  }) as Events['emit'];
  return { cart: TestBed.inject(Cart), requests, dialog, events, told, getLocals };
}

export const product = (id: number, branch: ProductBranch = {}, rest: Partial<Product> = {}): Product => ({
  id,
  productId: id + 1000,
  branch: { isActive: true, isVisible: true, regularPrice: 10, ...branch },
  ...rest,
});
