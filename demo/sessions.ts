import { randomInt, randomUUID } from 'node:crypto';
import type { LoyaltyDriver } from '../src/app/loyalty/types.ts';
import type { Phone } from '../src/app/account/types.ts';
import { type Shopper, clubMembers } from './data/users.ts';
import { type Routes, anything, flag, ids, int, maybe, orNull, record, table, text } from './forms.ts';
import { joinClub } from './joining.ts';
import type { State } from './state.ts';

const SUSPENDED = 'Account has been suspended';
const captcha = { recaptchaHash: maybe(orNull(text)) };

/** Adds the routes to log in and out, to register, and to replace a forgotten password. */
export function sessionRoutes(api: Routes, state: State): void {
  const rid = ids('rid');

  api.post(
    '/retailers/:rid/sessions',
    {
      schema: {
        params: rid,
        body: record({ username: text, password: text, service: maybe(text), appToken: maybe(text), ...captcha }),
      },
    },
    ({ body }, reply) => {
      const user = state.shoppers.find(({ email }) => email === body.username.toLowerCase());
      if (user?.isOfFormerShop) return reply.code(409).send({ error: 'migratedUser' });
      if (user?.password !== body.password) return reply.code(401).send({ error: 'User not found' });
      if (user.barred === 'locked') return reply.code(403).send({ error: SUSPENDED });
      if (user.barred === 'unverified') {
        const error = 'Your account requires activation.';
        return reply.code(403).send({ error, code: 'loginAccountNotActivated' });
      }
      return openSession(state, user);
    },
  );

  api.post(
    '/retailers/:rid/sessions/token',
    {
      schema: {
        params: rid,
        body: record({
          userId: maybe(text),
          email: maybe(text),
          token: text,
          otpCredentials: maybe(text),
          otpType: maybe(int),
          ...captcha,
        }),
      },
    },
    ({ body }, reply) => {
      const { token, userId, otpCredentials, email } = body;
      if (!otpCredentials) {
        const user = state.shoppers.find(({ id }) => String(id) === userId && state.sessions.get(token) === id);
        return user ? openSession(state, user) : reply.code(404).send({ error: 'User not found' });
      }
      if (state.codes.get(otpCredentials) !== token)
        return reply.code(401).send({ error: 'Invalid verification code' });
      const found = findByCredentials(state, otpCredentials);
      const chosen = email ? found.find(each => each.email === email) : found[0];
      if (chosen?.barred === 'locked') return reply.code(403).send({ error: SUSPENDED });
      if (chosen && (email || found.length === 1)) {
        state.codes.delete(otpCredentials);
        return openSession(state, chosen);
      }
      if (found.length) {
        const errObj = found.map(each => each.email);
        const error = 'multipleUsersWithSamePhoneNumber';
        return reply.code(409).send({ error, errObj, verifiedPhoneCredential: token });
      }
      const loyaltyData = findClubMember(otpCredentials);
      if (loyaltyData) return reply.code(404).send({ error: 'userOnlyExistedFromLoyalty', errObj: { loyaltyData } });
      return reply.code(404).send({ error: 'User not found' });
    },
  );

  api.post(
    '/retailers/:rid/sessions/generate-otp-code',
    { schema: { params: rid, body: record({ otpCredentials: text, typeOfOtp: int, ...captcha }) } },
    ({ body: { otpCredentials } }, reply) => {
      const found = findByCredentials(state, otpCredentials);
      const refuse = (status: number, error: string) => reply.code(status).send({ error });
      if (found[0]?.barred === 'locked') return refuse(403, SUSPENDED);
      // A login that can also register guests sends a code to any phone number or email address. The app learns whether
      // that has an account when the shopper enters the code.
      if (!isLoginUnified(state)) {
        if (!found.length) return refuse(404, 'User not found');
        if (found.length > 1) return refuse(409, 'multipleUsersWithSamePhoneNumber');
      }
      sendNewCode(state, otpCredentials);
      return {};
    },
  );

  api.post(
    '/retailers/:rid/sessions/facebook',
    { schema: { params: rid, body: record({ access_token: text }) } },
    ({ body }, reply) => {
      const user = state.shoppers.find(({ email }) => body.access_token === `facebook of ${email}`);
      if (!user) return reply.code(401).send({ error: 'User email address not found' });
      // Leaves out the club card and the consent, because the app reads both from the shopper's account.
      const { loyaltyClubCardId: _card, isPolicyApproved: _isApproved, ...session } = openSession(state, user);
      return session;
    },
  );

  api.delete('/retailers/:rid/sessions/session', { schema: { params: rid } }, ({ headers }) => {
    state.sessions.delete(headers.authorization?.replace('Bearer ', '') ?? '');
    return { success: true };
  });

  api.post('/retailers/:rid/users', { schema: { params: rid, body: table(anything) } }, ({ body }, reply) => {
    const { email, password, firstName = '', lastName = '', phoneNumber, birthDate } = body as Record<string, string>;
    if (!body['recaptchaHash']) return reply.code(403).send({ error: 'Please verify that you are not a robot' });
    if (!email || !password)
      return reply.code(400).send({ errors: [{ msg: email ? 'Password is required' : 'Email is required' }] });
    const known = state.shoppers.find(each => each.email === email.toLowerCase());
    if (known?.isOfFormerShop) return reply.code(409).send({ error: 'migratedUser' });
    if (known) return reply.code(409).send({ error: 'This email already exists' });
    const id = Math.max(...state.shoppers.map(each => each.id)) + 1;
    const phones: Phone[] = phoneNumber ? [{ typeVal: 3, phoneNumber }] : [];
    const policyApprovalTime = body['policyApproval'] ? state.now().toISOString() : null;
    const allowSendPromotions = !!body['allowSendPromotions'];
    const who = { email: email.toLowerCase(), firstName, lastName, dateOfBirth: birthDate };
    const shopper: Shopper = { id, ...who, password, phones, addresses: [], policyApprovalTime, allowSendPromotions };
    state.shoppers.push(shopper);
    // `byLaws` is the consent to the club's terms. Only a form that registers for both the shop and the club sends it.
    if (body['byLaws']) joinClub(state, shopper, state.retailer['loyaltyClubDriver'] as LoyaltyDriver);
    return { userId: id };
  });

  api.get(
    '/retailers/:rid/users/_forgottenPassword',
    { schema: { params: rid, querystring: record({ email: text, ...captcha }) } },
    ({ query: { email }, host }) => {
      if (!findByCredentials(state, email).length) return {};
      const query = new URLSearchParams({ resetPasswordCode: createCode(state, email), email });
      console.log(`Mail to ${email}: choose a new password at http://${host}/?${query}`);
      return {};
    },
  );
  for (const path of ['_forgottenPassword', '_setNewPassword']) {
    api.post(
      `/retailers/:rid/users/${path}`,
      {
        schema: {
          params: rid,
          body: record({
            email: text,
            resetCode: text,
            password: text,
            policyApproval: maybe(flag),
            allowSendPromotions: maybe(flag),
          }),
        },
      },
      ({ body: { email, resetCode, password } }, reply) => {
        const user = state.shoppers.find(each => each.email === email);
        if (!user || state.codes.get(email) !== resetCode) {
          return reply.code(400).send({ error: 'Invalid verification code' });
        }
        state.codes.delete(email);
        Object.assign(user, { password, isOfFormerShop: false });
        return {};
      },
    );
  }
}

function openSession(state: State, user: Shopper) {
  const token = randomUUID();
  state.sessions.set(token, user.id);
  const { organization, loyaltyClubCardId, policyApprovalTime, email } = user;
  return {
    userId: user.id,
    email,
    token,
    organizationId: organization?.id,
    organizationTypeId: organization?.organizationType,
    organizationRoleId: organization?.roleId,
    organizationBranches: organization?.branches,
    loyaltyClubCardId: loyaltyClubCardId ?? undefined,
    isPolicyApproved: !!policyApprovalTime,
  };
}

/** Creates a code for an email address or phone number. The previous code becomes invalid. */
function createCode(state: State, credentials: string, length?: number): string {
  length ??= Number(state.retailer.settings['numberOfDigitsForOTP']) || 6;
  const code = String(randomInt(10 ** length)).padStart(length, '0');
  state.codes.set(credentials, code);
  return code;
}

/** Creates a code and prints it on the console, because this back end sends no real messages. */
export function sendNewCode(state: State, credentials: string, length?: number): void {
  console.log(`Message to ${credentials}: your code is ${createCode(state, credentials, length)}`);
}

/** Whether shoppers log in and register in one form, for the shop and its club. */
const isLoginUnified = ({ retailer }: State) =>
  !!(retailer.loyaltyClubDriver as LoyaltyDriver).clientConfig?.shouldAllowLoginOrRegistrationToBothSiteAndLoyalty;

/** Returns the digits of a phone number without a leading 0 or 972, so that numbers can be compared. */
export const normalizePhone = (number = '') => number.replace(/\D/g, '').replace(/^(972|0)/, '');

const findByCredentials = ({ shoppers }: State, credentials: string): Shopper[] =>
  shoppers.filter(
    ({ email, phones = [] }) =>
      email === credentials.toLowerCase() ||
      phones.some(
        ({ phoneNumber }) =>
          !!normalizePhone(phoneNumber) && normalizePhone(phoneNumber) === normalizePhone(credentials),
      ),
  );

const findClubMember = (credentials: string) =>
  clubMembers.find(
    ({ email, phoneNum }) => email === credentials || normalizePhone(phoneNum) === normalizePhone(credentials),
  );
