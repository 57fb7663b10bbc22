import { TestBed } from '@angular/core/testing';
import { StateService } from '@uirouter/angular';
import { ChosenArea } from '../../areas/chosen-area';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { DataLayer } from '../../analytics/data-layer';
import { Cart } from '../../cart/cart';
import { PaymentsService } from '../../payments/payments-service';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import type { LoyaltyDriver } from '../types';
import { MembershipConnection } from './membership-connection';

/**
 * Creates the service with mocks, whose calls are logged in `log`. `answers` are the back end's responses, by method
 * and API version, such as "GET v2".
 */
function start(answers: Record<string, unknown> = {}, closing: Promise<unknown> = Promise.resolve(true)) {
  const log: unknown[] = [];
  const settings: { id: number; creditCards: object[]; loyaltyClubs: object[] } = {
    id: 5,
    creditCards: [{ id: 30, isLoyalty: true }],
    loyaltyClubs: [],
  };
  const request = async ({ method = 'GET', url, data }: { method?: string; url: string; data?: unknown }) => {
    log.push(`${method} ${url.split('/').at(-1)}`, ...(data ? [data] : []));
    const answer = answers[`${method} ${url.startsWith('/v2') ? 'v2' : ''}`];
    if (answer instanceof Error) throw answer;
    return answer ?? {};
  };
  const provide = (token: unknown, useValue: object) => ({ provide: token, useValue });
  TestBed.configureTestingModule({
    providers: [
      provide(Api, { request }),
      provide(Cart, {
        lines: {},
        serverCartId: 9,
        createCart: async () => ({}),
        init: async () => ({}),
        addLine: async (...given: object[]) => void log.push('adds', ...given),
      }),
      provide(DataLayer, { recordButtonClick: () => undefined }),
      provide(ChosenArea, { branch: { id: 2 } }),
      provide(Config, {}),
      provide(MDesign, {
        alert: async (message: string | { content: string[] }) =>
          void log.push(`says ${typeof message === 'string' ? message : message.content[0]}`),
        dialog: () => closing,
      }),
      provide(PaymentsService, {}),
      provide(Session, {
        holdBackReload: () => () => log.push('may reload'),
        getUserLoginData: () => ({ uid: 5 }),
      }),
      provide(StateService, { go: async (name: string) => void log.push(`goes to ${name}`) }),
      provide(User, { settings, getUserSettings: async () => settings }),
    ],
  });
  for (const event of ['loyaltyLogin', 'loyaltyClubRegistration'] as const) {
    TestBed.inject(Events).on(event, () => log.push(event));
  }
  return { connection: TestBed.inject(MembershipConnection), log, settings };
}

const withOrder: LoyaltyDriver = {
  id: 11,
  loyaltyClubDriverId: 3,
  clientConfig: { product: { registerRetailerProductId: 70 } },
};
const registerData = { FirstName: 'Dana', branchId: 2, retailerLoyaltyClubDriverId: 11 };

it('joining a loyalty club puts the membership into the cart if the retailer sells it', async () => {
  const { connection, log } = start({ 'GET v2': { clubs: [{ id: 1 }] } });
  await connection.register(withOrder, { FirstName: 'Dana' }, true);
  expect(log).toEqual([
    'GET loyalty',
    'adds',
    { product: { id: 70 }, quantity: 1, type: 4, metaData: JSON.stringify({ club: 1, registerData }) },
    undefined,
    { source: 'Loyalty Club' },
    'loyaltyClubRegistration',
    'says Congradulations for joining the customers club',
    'goes to app.home',
    'loyaltyLogin',
  ]);
});

it('puts no membership into the cart if the shopper has logged out meanwhile', async () => {
  const { connection, log } = start({ 'GET v2': { clubs: [{ id: 1 }] } });
  const joining = connection.register(withOrder, {}, true);
  TestBed.inject(Session).getUserLoginData = () => undefined;
  await joining;
  expect(log).toEqual(['GET loyalty']);
});

it('shows an alert if the back end finds no club that the shopper can join', async () => {
  const { connection, log } = start({ 'GET v2': { clubs: [] } });
  await expect(connection.register(withOrder, {}, true)).rejects.toThrow();
  expect(log).toEqual(['GET loyalty', 'says No default loyalty club found']);
});

it.each<[string, cards: object[], told: string[]]>([
  ['welcomes the shopper if the card is one of the club', [{ id: 31, isLoyalty: true }], ['says Welcome']],
  [
    'doesn’t welcome the shopper if the card isn’t one of the club',
    [{ id: 31 }],
    ['says We are not able to register your membership club account'],
  ],
  ['shows no message if the shopper has added no card', [], []],
])('when the page for the club’s credit card has closed, %s', async (_, cards, told) => {
  const { connection, log, settings } = start();
  TestBed.inject(PaymentsService).addCreditCard = async () => void settings.creditCards.push(...cards);
  await connection.addClubCreditCard({ id: 15, clientConfig: { text: { postActivationLabel: 'Welcome' } } });
  expect(log).toEqual([...told, 'may reload']);
});

it.each([
  [
    'welcomes the shopper if they have joined the club',
    Promise.resolve(),
    2,
    ['loyaltyClubRegistration', 'says Welcome'],
  ],
  ['shows no message if the shopper hasn’t joined the club', Promise.resolve(), null, []],
])('when the page for joining a loyalty club has closed, %s', async (_, closing, loyaltyVerificationStatus, told) => {
  const { connection, log, settings } = start({}, closing);
  settings.loyaltyClubs = [{ loyaltyClubDriverId: 4, loyaltyVerificationStatus }];
  const text = { registrationCompletedSuccessfully: 'Welcome' };
  const driver: LoyaltyDriver = {
    id: 14,
    loyaltyClubDriverId: 4,
    clientConfig: { text, url: { registrationUrl: '/join/' } },
  };
  await connection.register(driver, {}, false);
  expect(log).toEqual(['POST loyalty', { actionType: 1, cartId: 9 }, ...told, 'may reload']);
});
