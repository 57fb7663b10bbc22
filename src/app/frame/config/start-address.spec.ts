import { readStartAddress } from './start-address';

it.each([
  ['used if it is valid', '{"id":7,"branches":[{"id":1}]}', { id: 7, branches: [{ id: 1 }] }],
  ['used without its branches if their list is invalid', '{"id":7,"branches":5}', { id: 7, branches: undefined }],
  ['used without a branch that is invalid', '{"branches":[null,{"id":2}]}', { branches: [{ id: 2 }] }],
  ['ignored if it is a list', '[1]', undefined],
  ['ignored if it is null', 'null', undefined],
  ['ignored if it isn’t valid JSON', '{', undefined],
])('the shopper’s organisation in the URL is %s', (_, text, organization) => {
  expect(readStartAddress(`/?organization=${encodeURIComponent(text)}`).loginAsData.organization).toEqual(organization);
});

const SIGN_ON = { userId: '504', token: 't' };
it.each([
  ['doesn’t change the URL if it contains no login and no invitation', '/specials?x=1', {}, '/specials?x=1'],
  [
    'removes the login from the URL',
    '/shop-lists?loginOrRegister=1&id=504&token=t&x=1',
    { signOn: SIGN_ON },
    '/shop-lists?x=1',
  ],
  [
    'opens the cart after a login that the shopper began there',
    '/?loginOrRegister=1&id=504&token=t&externalReturn=app.cart',
    { signOn: SIGN_ON },
    '/cart',
  ],
  [
    'removes an invitation from the URL',
    '/?inviteId=7&promotionId=3&branchId=1',
    { invitation: { inviteId: '7', promotionId: '3' } },
    '/?branchId=1',
  ],
  [
    'opens the screen for a new password if the link is for that',
    '/?resetPasswordCode=1&email=a%40b.example&loginOrRegister=1',
    {},
    '/forgotten-password?resetPasswordCode=1&email=a%40b.example',
  ],
  ['removes a token without a shopper’s id from the URL', '/?token=t', {}, '/'],
])('when the app is opened by a link, it %s', (_, url, brought, address) => {
  const { loginAsData, ...start } = readStartAddress(url);
  expect(start).toEqual({ ...brought, address });
  expect(loginAsData.token).toBeUndefined();
});
