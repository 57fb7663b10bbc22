import { Injector, Provider } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { StateService } from '@uirouter/angular';
import { ChosenArea } from '../app/areas/chosen-area';
import type { UserSettings } from '../app/account/types';
import { Session } from '../app/account/session';
import { User } from '../app/account/user';
import { Cart } from '../app/cart/cart';
import { GET_LOCALS } from '../app/cart/cart-lines';
import { CartExchange } from '../app/cart/sync/cart-exchange';
import { CartSync } from '../app/cart/sync/cart-sync';
import { HeavyLimits } from '../app/cart/heavy-limits';
import { FIND_ORDER, MAY_JOIN_EDIT, beginNextCart } from '../app/cart/ordered-cart';
import { Replacements } from '../app/cart/replacements';
import type { Product, ProductBranch } from '../app/product/product';
import type { CartLocals, ServerCartAnswer, ServerCartRequest } from '../app/cart/types';
import { Api } from '../app/frame/api/api';
import { Config } from '../app/frame/config/config';
import { MDesign } from '../app/frame/dialogs/m-design';
import { setDisplay } from '../app/frame/filters/display';
import { Events } from '../app/frame/events';
import { Destination, type Opening } from '../app/frame/routing/destination';
import { EnLanguage } from '../app/translations/languages';

/** A request for the back end's cart, as the app makes it. */
export interface CartRequest {
  method?: string;
  url: string;
  params?: Record<string, unknown>;
  data?: ServerCartRequest;
}

export interface CartSetup {
  locals?: Partial<CartLocals>;
  config?: object;
  heavyLimits?: Parameters<HeavyLimits['setLimits']>[0];
  /** Returns the back end's response to a request of the cart. */
  answer?: (request: CartRequest) => Promise<ServerCartAnswer>;
  providers?: Provider[];
  /** Creates the injector with the cart's services. Tests with several devices or tabs need one injector for each. */
  open?: (providers: Provider[]) => Pick<Injector, 'get'>;
}

function inTestBed(providers: Provider[]): Pick<Injector, 'get'> {
  TestBed.configureTestingModule({ providers });
  return TestBed.inject(Injector);
}

/**
 * Creates a cart, with mocks for the rest of the app. Also returns the `requests` that the cart sends, and the events
 * that the app emits (`told`).
 */
export function createCart({
  locals,
  config,
  heavyLimits = {},
  answer = async () => ({}),
  providers = [],
  open = inTestBed,
}: CartSetup = {}) {
  const requests: CartRequest[] = [];
  const dialog = vi.fn((_options: unknown) => Promise.resolve());
  const request = (http: CartRequest) => {
    requests.push(JSON.parse(JSON.stringify(http)));
    return answer(http);
  };
  /** Like the app's own `alert()`, never rejects, however the alert is closed. */
  const alert = (...said: Parameters<typeof dialog>) => dialog(...said).catch(() => undefined);
  const session = { getUserLoginData: () => undefined };
  const user = {
    settings: {} as UserSettings,
    getUserSettings: vi.fn(async (): Promise<UserSettings> => Promise.reject('not logged in')),
    refresh: vi.fn(async () => undefined),
    reloadArea: async () => undefined,
  };
  const state = {
    go: vi.fn(async (_name: string, _params?: object) => undefined),
    includes: vi.fn(() => false),
    current: {},
  };
  const settings: CartLocals = { loyaltyClubIds: null, userId: null, languageId: 2, ...locals };
  const findOrder = vi.fn(async (_cartId: number): Promise<unknown> => undefined);
  const mayJoinEdit = vi.fn(async (_orderId: number) => true);
  const getLocals = vi.fn(async () => settings);
  const ownConfig = {
    language: EnLanguage,
    retailerCulture: 'en',
    retailer: { settings: {} },
    deliveryLineFallbackAreaId: 101,
    getBranchArea: () => undefined,
    waitForInit: async () => true,
    waitForBranchId: async () => 1,
    ...config,
  };
  setDisplay(ownConfig);
  const injector = open([
    { provide: GET_LOCALS, useValue: getLocals },
    { provide: FIND_ORDER, useValue: findOrder },
    { provide: MAY_JOIN_EDIT, useValue: mayJoinEdit },
    { provide: Api, useValue: { request } },
    { provide: MDesign, useValue: { dialog, alert, confirm: dialog } },
    { provide: Session, useValue: session },
    { provide: User, useValue: user },
    { provide: StateService, useValue: state },
    {
      provide: Destination,
      useValue: { isAtOrGoingTo: state.includes, openAfter: (_: Opening, ask: () => unknown) => ask() },
    },
    ...providers,
    ...[ChosenArea, Config].map(provide => ({ provide, useValue: ownConfig })),
  ]);
  const asked = injector.get(Replacements);
  const replacements = {
    getReplacementSuggestions: vi.spyOn(asked, 'getReplacementSuggestions').mockResolvedValue([]),
    updateReplacementSuggestions: vi.spyOn(asked, 'updateReplacementSuggestions').mockResolvedValue(undefined),
  };
  const events = injector.get(Events);
  const told: [string, unknown][] = [];
  const { emit } = events;
  events.emit = ((name: string, payload: unknown) => {
    told.push([name, payload]);
    emit.call(events, name as never, payload as never);
  }) as Events['emit'];
  injector.get(HeavyLimits).setLimits(heavyLimits);
  const [cart, server, sync] = [injector.get(Cart), injector.get(CartExchange), injector.get(CartSync)];
  events.on('cart.ordered', ({ quantities }) => beginNextCart(cart, quantities));
  return {
    cart,
    server,
    sync,
    requests,
    dialog,
    events,
    told,
    getLocals,
    findOrder,
    mayJoinEdit,
    replacements,
    user,
    state,
  };
}

export const product = (id: number, branch: ProductBranch = {}, rest: Partial<Product> = {}): Product => ({
  id,
  productId: id + 1000,
  branch: { isActive: true, isVisible: true, regularPrice: 10, ...branch },
  ...rest,
});
