import { resolveLinkUrl } from './link';

it.each([
  [
    'opens the page of its website that the URL parameter “suffix” names',
    'https://a.example/x/',
    '/y?z=1',
    'https://a.example/x/y?z=1',
  ],
  ['opens its own URL if there is no suffix', 'https://a.example/x/', undefined, 'https://a.example/x'],
  ['doesn’t open another website that the suffix names', '/', '//other.example/page', undefined],
  [
    'stays on its website if the suffix looks like a domain',
    'https://a.example',
    '.evil.example',
    'https://a.example/.evil.example',
  ],
  ['can’t run a script', 'javascript:alert(1)', '', undefined],
  ['doesn’t open if it has no URL', undefined, 'x', undefined],
])('a link in the retailer’s toolbar %s', (_, url, suffix, shown) => {
  expect(resolveLinkUrl(url, suffix)).toBe(shown);
});
