import { Page } from '@playwright/test';
import { expect, test } from './shop.ts';

test('a shopper without a connection gets into the shop by trying again', async ({ page, demo }) => {
  demo.fail('/configuration', 0);
  await page.goto('/');
  await expect(page.getByText('No Internet connection')).toBeVisible();
  demo.fail('/configuration', 503);
  await page.getByRole('button', { name: 'Retry' }).click();
  await expect(page.getByText('An error occurred')).toBeVisible();
  demo.fail('/configuration', 200);
  await page.getByRole('button', { name: 'Retry' }).click();
  await expect(page.getByRole('img', { name: 'Green Basket' })).toBeVisible();
});

test('a shopper for whom the app itself can’t be fetched is told so, and may try again', async ({ page }) => {
  await page.route('**/main-*.js', route => route.abort(), { times: 1 });
  await page.goto('/');
  await expect(page.getByRole('alert')).toContainText('No Internet connection');
  await page.getByRole('button', { name: 'Retry' }).click();
  await expect(page.getByRole('img', { name: 'Green Basket' })).toBeVisible();
  await expect(page.getByText('No Internet connection')).toHaveCount(0);
});

test.describe('the back end refuses a request', () => {
  const device = (page: Page) => page.evaluate(() => ({ ...localStorage }));

  test('of a guest, who keeps the cart', async ({ page, demo }) => {
    demo.fail('/limitations', 401);
    let starts = 0;
    page.on('domcontentloaded', () => starts++);
    const refused = page.waitForResponse(/limitations/);
    await page.goto('/');
    await page.evaluate(() => localStorage.setItem('serverCartId', '7'));
    await refused;
    await page.waitForTimeout(1500);
    expect((await device(page))['serverCartId']).toBe('7');
    expect(starts).toBe(1);
  });

  for (const address of ['/', '/specials?token=old&userId=1']) {
    test(`of a login that has expired, at ${address}: the app starts afresh, once`, async ({ page, demo }) => {
      demo.fail('/limitations', 401);
      let starts = 0;
      page.on('domcontentloaded', () => starts++);
      await page.addInitScript(() => {
        if (!sessionStorage['loggedIn']) localStorage['userLoginData'] = '{"uid":1,"email":"","token":"old"}';
        sessionStorage['loggedIn'] = 'once';
      });
      await page.goto(address);
      await expect.poll(() => starts).toBe(2);
      await page.waitForTimeout(1500);
      expect(starts).toBe(2);
      expect((await device(page))['userLoginData']).toBeUndefined();
      expect(new URL(page.url()).search).toBe('');
    });
  }
});
