import type { FastifyReply, FastifyRequest } from 'fastify';
import type { LoyaltyDriver } from '../src/app/loyalty/types.ts';
import { requireShopper } from './account.ts';
import type { Cart } from './cart.ts';
import { clubs, employees, fieldsOf } from './data/clubs.ts';
import { CLUB } from './data/loyalty.ts';
import type { Shopper } from './data/users.ts';
import { type Routes, anything, flag, ids, int, malformed, maybe, orNull, record, table, text } from './forms.ts';
import type { State } from './state.ts';

const REGISTRATION_LINE = 4;
const VERIFIED = 2;
const YEAR_MS = 365 * 86_400_000;

const driversOf = ({ retailer }: State) => retailer['loyaltyClubDrivers'] as LoyaltyDriver[];

/** Makes the shopper a member of a club. `driver` is the club's provider. Returns the number of the club card. */
export function joinClub(state: State, shopper: Shopper, driver: LoyaltyDriver, card?: string): string {
  const loyaltyCardId = card ?? `70${driver.id}${String(shopper.id).padStart(7, '0')}`;
  const others = shopper.loyaltyClubs?.filter(each => each.loyaltyClubDriverId !== driver.loyaltyClubDriverId) ?? [];
  const membership = {
    id: 8800 + driver.id * 100 + (shopper.id % 100),
    loyaltyClubId: CLUB,
    loyaltyClubDriverId: driver.loyaltyClubDriverId,
    loyaltyCardId,
    loyaltyClubExpiration: new Date(state.now().getTime() + YEAR_MS).toISOString(),
    loyaltyVerificationStatus: VERIFIED,
  };
  shopper.loyaltyClubs = [...others, membership];
  const { loyaltyCardId: main, loyaltyClubExpiration } = shopper.loyaltyClubs[0];
  Object.assign(shopper, { loyaltyClubCardId: main, loyaltyClubExpiration, isNeedJoinClub: false });
  return loyaltyCardId;
}

/** Starts or renews the memberships that the shopper has ordered. In the cart, each is a line of its own. */
export function joinOrderedClubs(state: State, shopper: Shopper, { lines }: Cart): void {
  for (const { type, metaData } of lines.values()) {
    if (type !== REGISTRATION_LINE) continue;
    const { registerData, renewData } = JSON.parse(metaData as string);
    const row = (registerData ?? renewData).retailerLoyaltyClubDriverId;
    const driver = driversOf(state).find(({ id }) => id === row);
    if (driver) joinClub(state, shopper, driver, renewData?.customerId);
  }
}

/** If a club has issued the credit card, makes the shopper a member of that club. Returns whether it has. */
export function joinByCreditCard(state: State, shopper: Shopper, number: string): boolean {
  const driver = driversOf(state).find(({ id }) => id === clubs.byCreditCard.id);
  const isOfClub = !!driver && number.startsWith('4557');
  if (isOfClub) joinClub(state, shopper, driver);
  return isOfClub;
}

/** Adds the routes through which shoppers join the retailer's clubs. */
export function joiningRoutes(api: Routes, state: State): void {
  const preHandler = async (request: FastifyRequest, reply: FastifyReply) =>
    requireShopper(state, request, reply) ? undefined : reply;
  const ofUser = ids('rid', 'uid');
  const shopperOf = (uid: number) => state.shoppers.find(({ id }) => id === uid)!;
  const driverOf = (row: unknown) => driversOf(state).find(({ id }) => id === row);
  const loyalty = '/retailers/:rid/users/:uid/loyalty';

  api.get(
    '/retailers/:rid/loyalty/fields',
    { schema: { params: ids('rid'), querystring: record({ retailerLoyaltyClubDriverId: int }) } },
    ({ query: { retailerLoyaltyClubDriverId: id } }, reply) =>
      driverOf(id) ? fieldsOf(id) : reply.code(404).send({ error: 'Page not found' }),
  );
  api.put(
    loyalty,
    {
      preHandler,
      schema: {
        params: ofUser,
        querystring: record({ branchId: int, recaptchaHash: text }),
        body: record({ customerId: text, retailerLoyaltyClubDriverId: int }),
      },
    },
    ({ params, body }, reply) => {
      const driver = driverOf(body.retailerLoyaltyClubDriverId);
      if (!driver || !/^\d{11}$/.test(body.customerId)) {
        return reply.code(404).send({ error: 'Loyalty user not found' });
      }
      joinClub(state, shopperOf(params.uid), driver, body.customerId);
      return {};
    },
  );
  api.post(
    loyalty,
    { preHandler, schema: { params: ofUser, body: record({ registerData: table(anything), cartId: int }) } },
    ({ params, body: { registerData } }) => {
      const driver = driverOf(registerData['retailerLoyaltyClubDriverId']);
      const birth = registerData['BirthDate'];
      if (!driver || !registerData['branchId'] || (birth && !/^\d{4}-\d\d-\d\d$/.test(String(birth)))) {
        throw malformed('the form of the registration is wrong');
      }
      return { loyaltyId: joinClub(state, shopperOf(params.uid), driver) };
    },
  );
  api.get(
    '/v2/retailers/:rid/loyalty',
    {
      schema: { params: ids('rid'), querystring: record({ isDefault: flag, start: int, max: int, orderBy: text }) },
    },
    () => ({ clubs: [{ id: CLUB }] }),
  );

  // The page of a partner's club. A shopper who registers there counts as a member only when the app has confirmed that
  // by the request with `actionType`.
  api.get('/club-365/:uid', { schema: { params: ids('uid') }, config: { page: true } }, (_, reply) =>
    reply.type('text/html').send(partnerPage),
  );
  api.post(
    '/club-365/:uid',
    { schema: { params: ids('uid'), body: anything }, config: { page: true } },
    ({ params }, reply) => {
      const shopper = shopperOf(params.uid);
      joinClub(state, shopper, clubs.atProvider);
      const membership = shopper.loyaltyClubs!.at(-1)!;
      membership.loyaltyVerificationStatus = null;
      return reply
        .type('text/html')
        .send('<!doctype html><title>Club 365</title><p>Thank you. Close this page now.</p>');
    },
  );
  api.post(
    `/v2${loyalty}`,
    { preHandler, schema: { params: ofUser, body: record({ actionType: int, cartId: int }) } },
    ({ params, body }, reply) => {
      if (!state.carts.has(body.cartId)) return reply.code(404).send({ error: 'Cart not found' });
      for (const club of shopperOf(params.uid).loyaltyClubs ?? []) club.loyaltyVerificationStatus ??= VERIFIED;
      return {};
    },
  );

  providerFrameRoutes(api, state);
  extendedRegistrationRoutes(api, state, preHandler);

  const discount = '/v2/retailers/:rid/users/:uid/special-discount';
  const toDiscountResponse = (card?: { cardId: number; name: string }) =>
    card
      ? { ...card, discount: 12, clubName: 'Green Basket people', obligoRemaining: 640.5, obligoTotal: 1000 }
      : { error: 'Employee discount account not found' };
  api.post(`${discount}/get-user`, { preHandler, schema: { params: ofUser } }, ({ params }) => {
    const { discountClubCardId } = shopperOf(params.uid);
    return toDiscountResponse(Object.values(employees).find(each => each?.cardId === discountClubCardId));
  });
  api.post(
    `${discount}/connect-user`,
    { preHandler, schema: { params: ofUser, querystring: record({ personalId: text }) } },
    ({ params, query }) => {
      const card = employees[query.personalId];
      if (card) shopperOf(params.uid).discountClubCardId = card.cardId;
      return toDiscountResponse(card);
    },
  );
}

/**
 * Adds the page of a club provider, which the app shows in a frame. The app sends the login token to the page, so that
 * the provider knows who the shopper is.
 */
function providerFrameRoutes(api: Routes, state: State): void {
  const config = { page: true };
  api.get('/club-provider', { config }, (_, reply) => reply.type('text/html').send(providerPage));
  api.post('/club-provider', { schema: { body: record({ token: text }) }, config }, ({ body }, reply) => {
    const shopper = state.shoppers.find(({ id }) => id === state.sessions.get(body.token));
    if (!shopper) return reply.code(403).send({ error: 'Unauthorized action' });
    shopper.foreignId = `provider-${shopper.id}`;
    return {};
  });
}

const person = {
  firstName: text,
  lastName: text,
  personalId: text,
  gender: maybe(int),
  birthDate: maybe(text),
  phoneNum: text,
  city: text,
  street: maybe(text),
  houseNum: maybe(text),
  allowSendPromotions: flag,
  bylaws: flag,
  recaptchaHash: orNull(text),
};

/**
 * Adds the routes of the long registration form for the main club. The second route also creates an account, for
 * guests.
 */
function extendedRegistrationRoutes(
  api: Routes,
  state: State,
  preHandler: (request: FastifyRequest, reply: FastifyReply) => Promise<unknown>,
): void {
  const path = 'loyalty/_extended-registration';
  const [main] = driversOf(state);
  api.post(
    `/retailers/:rid/users/:uid/${path}`,
    { preHandler, schema: { params: ids('rid', 'uid'), body: record({ ...person, email: maybe(text) }) } },
    ({ params }) => {
      joinClub(
        state,
        state.shoppers.find(({ id }) => id === params.uid)!,
        main,
      );
      return {};
    },
  );
  const account = { email: text, password: text, confirmPassword: text, terms: flag };
  api.post(
    `/retailers/:rid/${path}`,
    { schema: { params: ids('rid'), body: record({ ...person, ...account }) } },
    ({ body }, reply) => {
      const { email, password, firstName, lastName, phoneNum, birthDate, allowSendPromotions } = body;
      if (state.shoppers.some(each => each.email === email.toLowerCase())) {
        return reply.code(409).send({ error: 'This email already exists' });
      }
      const shopper: Shopper = {
        id: Math.max(...state.shoppers.map(({ id }) => id)) + 1,
        email: email.toLowerCase(),
        password,
        firstName,
        lastName,
        allowSendPromotions,
        dateOfBirth: birthDate,
        phones: [{ typeVal: 3, phoneNumber: phoneNum }],
        addresses: [],
        policyApprovalTime: state.now().toISOString(),
      };
      state.shoppers.push(shopper);
      joinClub(state, shopper, main);
      return {};
    },
  );
}

const partnerPage = `<!doctype html><html lang="en"><meta name="viewport" content="width=device-width"><title>Club 365</title>
<style>body { padding: 16px; font: 16px/1.5 system-ui } button { width: 100%; min-height: 44px; font: inherit }</style>
<h1>Club 365</h1><p>This is a partner’s page. One press makes you a member.</p>
<form method="post"><button>Join Club 365</button></form>`;

const providerPage = `<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>Club provider</title>
<style>body { padding: 16px; font: 16px/1.5 system-ui } button { width: 100%; min-height: 44px; font: inherit }</style>
<h1>Welcome<span id="name"></span></h1>
<label><input type="checkbox" id="consent"> I agree to the terms of the club</label>
<p><button id="join" disabled>Join</button></p>
<script>
  const [name, consent, join] = ['name', 'consent', 'join'].map(id => document.getElementById(id));
  let shopper;
  const update = () => (join.disabled = !shopper || !consent.checked);
  consent.onchange = update;
  addEventListener('message', ({ source, origin, data }) => {
    if (source !== parent || origin !== location.origin) return;
    shopper = data;
    name.textContent = ', ' + data.firstName;
    consent.checked = data.termsAgreement;
    update();
  });
  join.onclick = async () => {
    const body = JSON.stringify({ token: shopper.sessionId });
    const { ok } = await fetch('', { method: 'POST', body, headers: { 'content-type': 'application/json' } });
    if (ok) parent.postMessage({ isSuccess: true }, location.origin);
  };
  parent.postMessage('ready', location.origin);
</script>`;
