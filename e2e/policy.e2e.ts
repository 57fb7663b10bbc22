import { readFileSync } from 'node:fs';
import { homeVideo } from '../demo/data/home.ts';
import { expect, clickLink, logIn, test } from './shop.ts';

/** The Content-Security-Policy from the README, adapted to a shop whose hosts are all on this computer. */
const policy = [...readFileSync('README.md', 'utf8').matchAll(/set \$policy "(?:\$policy; )?(.*)";/g)]
  .map(([, part]) => part)
  .join('; ')
  .replace('$request_id', 'once')
  .replace(/ https:\/\/\w+\.example/g, '')
  .replaceAll('https:', 'http:');

// The browser doesn't count the page as local, because the test itself serves it. Without this permission, the page
// can't access local hosts.
test.use({ retailer: { homePageVideos: [homeVideo] }, permissions: ['local-network-access'] });

test('the Content-Security-Policy in the README doesn’t block videos or payments', async ({ page, demo, inApp }) => {
  test.skip(inApp, 'The phone serves the page itself');
  const blocked: string[] = [];
  page.on('console', message => /Content.Security.Policy/.test(message.text()) && blocked.push(message.text()));
  await page.route(`${demo.url}/`, async route => {
    const response = await route.fetch();
    const body = (await response.text()).replaceAll('<script', '<script nonce="once"');
    return route.fulfill({ response, body, headers: { ...response.headers(), 'content-security-policy': policy } });
  });
  await logIn(page, demo);
  await page.goto('/');
  await page.locator('home-video').scrollIntoViewIfNeeded();
  await expect
    .poll(() => page.locator('video').evaluate((video: HTMLVideoElement) => video.currentTime))
    .toBeGreaterThan(0);

  await clickLink(page, '/account');
  await page.getByRole('button', { name: 'PAYMENT' }).click();
  await page.getByRole('button', { name: 'Add card' }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
  await expect(page.frameLocator('#payment_iframe').getByLabel('Card number')).toBeVisible();
  expect(policy).toContain('frame-src');
  expect(blocked).toEqual([]);
});
