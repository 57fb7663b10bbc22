import { readStartAddress } from './start-address';

it.each([
  ['valid', '{"id":7,"branches":[{"id":1}]}', { id: 7, branches: [{ id: 1 }] }],
  ['invalid list of branches', '{"id":7,"branches":5}', { id: 7, branches: undefined }],
  ['one invalid branch', '{"branches":[null,{"id":2}]}', { branches: [{ id: 2 }] }],
  ['a list instead of an object', '[1]', undefined],
  ['no object', 'null', undefined],
  ['invalid JSON', '{', undefined],
])('reads the shopper’s organisation from the URL, without invalid data (%s)', (_, text, organization) => {
  expect(readStartAddress(`/?organization=${encodeURIComponent(text)}`).loginAsData.organization).toEqual(organization);
});

const SIGN_ON = { userId: '504', token: 't' };
it.each([
  ['URL without either: unchanged', '/specials?x=1', {}, '/specials?x=1'],
  ['login', '/shop-lists?loginOrRegister=1&id=504&token=t&x=1', { signOn: SIGN_ON }, '/shop-lists?x=1'],
  [
    'login that leads to the cart',
    '/?loginOrRegister=1&id=504&token=t&externalReturn=app.cart',
    { signOn: SIGN_ON },
    '/cart',
  ],
  [
    'invitation',
    '/?inviteId=7&promotionId=3&branchId=1',
    { invitation: { inviteId: '7', promotionId: '3' } },
    '/?branchId=1',
  ],
  [
    'link for a new password: opens that screen',
    '/?resetPasswordCode=1&email=a%40b.example&loginOrRegister=1',
    {},
    '/forgotten-password?resetPasswordCode=1&email=a%40b.example',
  ],
  ['token without a shopper’s id: ignored', '/?token=t', {}, '/'],
])('removes a login or invitation from the URL that has opened the app (%s)', (_, url, brought, address) => {
  const { loginAsData, ...start } = readStartAddress(url);
  expect(start).toEqual({ ...brought, address });
  expect(loginAsData.token).toBeUndefined();
});
