import { resolveLinkUrl } from './link';

it.each([
  ['https://a.example/x/', '/y?z=1', 'https://a.example/x/y?z=1'],
  ['https://a.example/x/', undefined, 'https://a.example/x'],
  ['/', '//other.example/page', undefined],
  ['https://a.example', '.evil.example', 'https://a.example/.evil.example'],
  ['javascript:alert(1)', '', undefined],
  [undefined, 'x', undefined],
])('joins a link and a suffix, but returns no unsafe URL (%s and %s give %s)', (url, suffix, shown) => {
  expect(resolveLinkUrl(url, suffix)).toBe(shown);
});
