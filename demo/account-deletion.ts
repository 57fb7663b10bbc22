import { requireShopper } from './account.ts';
import { type Routes, ids, maybe, orNull, record, text } from './forms.ts';
import { sendNewCode } from './sessions.ts';
import type { State } from './state.ts';

/** Adds the routes that delete an account, once the shopper has confirmed it with a five-digit code. */
export function accountDeletionRoutes(api: Routes, state: State): void {
  const path = '/v2/retailers/:rid/users/:uid/account-deletion';
  const params = ids('rid', 'uid');

  api.get(`${path}/is-account-deleted/`, { schema: { params } }, (request, reply) => {
    const user = requireShopper(state, request, reply);
    return user ? { status: !!user.isBeingDeleted, codeLength: 5, numOfDaysUntilDeletion: 30 } : reply;
  });
  api.post(
    `${path}/create-session/`,
    { schema: { params, querystring: record({ recaptchaHash: maybe(orNull(text)) }) } },
    (request, reply) => {
      if (!requireShopper(state, request, reply)) return reply;
      return request.query.recaptchaHash
        ? {}
        : reply.code(403).send({ message: 'Please verify that you are not a robot' });
    },
  );
  api.get(
    `${path}/send-mfa-code/`,
    { schema: { params, querystring: record({ language: text }) } },
    (request, reply) => {
      const user = requireShopper(state, request, reply);
      if (!user) return reply;
      sendNewCode(state, user.email, 5);
      return {};
    },
  );
  for (const step of ['validate-mfa-code', 'delete-account']) {
    api.get(`${path}/${step}/`, { schema: { params, querystring: record({ mfaCode: text }) } }, (request, reply) => {
      const user = requireShopper(state, request, reply);
      if (!user) return reply;
      if (String(request.query.mfaCode) !== state.codes.get(user.email)) {
        return reply.code(400).send({ message: 'The code is invalid or expired' });
      }
      if (step === 'delete-account') user.isBeingDeleted = true;
      return {};
    });
  }
}
