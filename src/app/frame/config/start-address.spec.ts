import { readStartAddress } from './start-address';

it.each([
  ['{"id":7,"branches":[{"id":1}]}', { id: 7, branches: [{ id: 1 }] }],
  ['{"id":7,"branches":5}', { id: 7, branches: undefined }],
  ['{"branches":[null,{"id":2}]}', { branches: [{ id: 2 }] }],
  ['[1]', undefined],
  ['null', undefined],
  ['{', undefined],
])('reads an organisation from the URL, and leaves out its invalid parts (%s)', (text, organization) => {
  expect(readStartAddress(`/?organization=${encodeURIComponent(text)}`).loginAsData.organization).toEqual(organization);
});

const SIGN_ON = { userId: '504', token: 't' };
it.each([
  ['/specials?x=1', {}, '/specials?x=1'],
  ['/shop-lists?loginOrRegister=1&id=504&token=t&x=1', { signOn: SIGN_ON }, '/shop-lists?x=1'],
  ['/?loginOrRegister=1&id=504&token=t&externalReturn=app.cart', { signOn: SIGN_ON }, '/cart'],
  ['/?inviteId=7&promotionId=3&branchId=1', { invitation: { inviteId: '7', promotionId: '3' } }, '/?branchId=1'],
  [
    '/?resetPasswordCode=1&email=a%40b.example&loginOrRegister=1',
    {},
    '/forgotten-password?resetPasswordCode=1&email=a%40b.example',
  ],
  // Without the id of a shopper, the token is ignored.
  ['/?token=t', {}, '/'],
])('opens the start URL without the login or invitation that it may contain (%s)', (url, brought, address) => {
  const { loginAsData, ...start } = readStartAddress(url);
  expect(start).toEqual({ ...brought, address });
  expect(loginAsData.token).toBeUndefined();
});
