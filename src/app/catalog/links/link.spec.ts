import { resolveLinkUrl } from './link';

it.each([
  [
    'opens another page of its website if the shop’s URL names one',
    'https://a.example/x/',
    '/y?z=1',
    'https://a.example/x/y?z=1',
  ],
  ['opens its own page if the shop’s URL names no other', 'https://a.example/x/', undefined, 'https://a.example/x'],
  ['doesn’t open another website', '/', '//other.example/page', undefined],
  [
    'stays on its website if the shop’s URL names a domain',
    'https://a.example',
    '.evil.example',
    'https://a.example/.evil.example',
  ],
  ['can’t run a script', 'javascript:alert(1)', '', undefined],
  ['doesn’t open if it has no URL', undefined, 'x', undefined],
])('a link in the retailer’s toolbar %s', (_, url, suffix, shown) => {
  expect(resolveLinkUrl(url, suffix)).toBe(shown);
});
