import { readStartAddress } from './start-address';

it.each([
  ['{"id":7,"branches":[{"id":1}]}', { id: 7, branches: [{ id: 1 }] }],
  ['{"id":7,"branches":5}', { id: 7, branches: undefined }],
  ['{"branches":[null,{"id":2}]}', { branches: [{ id: 2 }] }],
  ['[1]', undefined],
  ['null', undefined],
  ['{', undefined],
])('an address may say %s of the organisation', (text, organization) => {
  expect(readStartAddress(`/?organization=${encodeURIComponent(text)}`).loginAsData.organization).toEqual(organization);
});
