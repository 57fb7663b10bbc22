import { requireShopper } from './account.ts';
import { activationLinks, invitations } from './data/users.ts';
import { type Routes, ids, maybe, record, text } from './forms.ts';
import { normalizePhone, sendNewCode } from './sessions.ts';
import type { State } from './state.ts';

/** Adds the routes with which shoppers prove that a phone number or email address is theirs. */
export function verificationRoutes(api: Routes, state: State): void {
  const V2 = '/v2/retailers/:rid';

  api.post(
    `${V2}/users/:uid/verification/_send`,
    { schema: { params: ids('rid', 'uid'), body: record({ phoneNumber: maybe(text) }) } },
    (request, reply) => {
      const user = requireShopper(state, request, reply);
      if (!user) return reply;
      const { phoneNumber } = request.body;
      const isSameNumber = (number?: string) => !!phoneNumber && normalizePhone(number) === normalizePhone(phoneNumber);
      if (
        state.shoppers.some(({ id, phones }) => id !== user.id && phones?.some(each => isSameNumber(each.phoneNumber)))
      ) {
        return reply.code(409).send({ error: 'The given phone number already exists in the system' });
      }
      const others = user.phones?.filter(({ typeVal }) => typeVal !== 4) ?? [];
      if (phoneNumber) user.phones = [{ typeVal: 4, phoneNumber }, ...others];
      sendNewCode(state, user.phones?.[0]?.phoneNumber ?? user.email);
      user.verificationStatusId = 2;
      user.verificationCodeExpiration = new Date(state.now().getTime() + 10 * 60_000).toISOString();
      return {};
    },
  );
  api.post(
    `${V2}/users/:uid/verification/_verify`,
    { schema: { params: ids('rid', 'uid'), body: record({ code: text }) } },
    (request, reply) => {
      const user = requireShopper(state, request, reply);
      if (!user) return reply;
      if (request.body.code !== state.codes.get(user.phones?.[0]?.phoneNumber ?? user.email))
        return reply.code(400).send({ error: 'Invalid verification code' });
      user.verificationStatusId = 3;
      return {};
    },
  );

  const byCode = { schema: { params: ids('rid'), body: record({ code: text }) } };
  api.post(`${V2}/users/verification/user-email-verification`, byCode, ({ body }, reply) => {
    const link = activationLinks[body.code] ?? { code: 'invalidVerificationCode' };
    return 'code' in link ? reply.code(400).send(link) : link;
  });
  api.post(`${V2}/users/verification/external/user-check`, byCode, ({ body }, reply) => {
    const invitation = invitations[body.code];
    if (!invitation) return reply.code(404).send({ errors: [{ msg: 'User invitation not found' }] });
    const { email, phone } = invitation;
    return { email, maskedPhone: `${phone.slice(0, 3)}-*****${phone.slice(-2)}` };
  });
  api.post(
    `${V2}/users/verification/external/user-verification`,
    { schema: { params: ids('rid'), body: record({ code: text, phone: text }) } },
    ({ body }, reply) =>
      normalizePhone(invitations[body.code]?.phone) === normalizePhone(body.phone)
        ? {}
        : reply.code(403).send({ errors: [{ msg: 'Phone number does not match' }] }),
  );

  const findFormerShopper = (email: string) => state.shoppers.find(each => each.isOfFormerShop && each.email === email);
  api.post(
    `${V2}/migration/verify-email`,
    { schema: { params: ids('rid'), body: record({ email: text, language: text }) } },
    ({ body: { email } }, reply) => {
      if (!findFormerShopper(email)) return reply.code(404).send({ error: 'User email address not found', email });
      sendNewCode(state, email, 5);
      return {};
    },
  );
  api.post(
    `${V2}/migration/verify-code`,
    { schema: { params: ids('rid'), body: record({ email: text, code: text }) } },
    ({ body: { email, code } }, reply) =>
      findFormerShopper(email) && code === state.codes.get(email)
        ? {}
        : reply.code(400).send({ error: 'Invalid verification code', email }),
  );
}
