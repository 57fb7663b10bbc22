import type { Page } from '@playwright/test';
import { createRetailer } from '../demo/data/retailer.ts';
import { cartContents, expect, clickLink, test } from './shop.ts';

const products = (page: Page) => page.getByRole('button', { name: /^Add/ }).first();

/** Opens a category, and waits for the code that notices changes of the retailer's settings. */
async function openCategory(page: Page): Promise<void> {
  const followers = page.waitForResponse(/\/companions-[^/]*\.js$/);
  await page.goto('/categories/100/products', { waitUntil: 'networkidle' });
  await expect(products(page)).toBeVisible();
  await followers;
}

test('if the retailer closes the shop while a shopper is browsing, an alert says so', async ({ page, demo }) => {
  await page.clock.install();
  await openCategory(page);
  const { retailer } = demo.state;
  retailer['status'] = 0;
  demo.fail('/products', 503);
  await clickLink(page, '/categories/200/products');
  await expect(page.getByText('Something went wrong')).toBeVisible();
  await page.clock.fastForward('01:00');
  await expect(page.getByRole('alertdialog')).toContainText('The site is undergoing maintenance');
  retailer['status'] = 2;
  demo.fail('/products', 200);
  await page.clock.fastForward('03:00');
  await expect(products(page)).toBeVisible();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});

test('if the retailer removes a branch while a shopper is browsing it, another branch opens', async ({
  page,
  demo,
}) => {
  await page.clock.install();
  await openCategory(page);
  demo.state.retailer.branches.shift();
  let loads = 0;
  page.on('load', () => loads++);
  const isGone = (url: URL) => url.pathname.includes('/branches/1/');
  await page.route(isGone, route => route.fulfill({ status: 404, json: { error: 'Branch not found' } }));
  await clickLink(page, '/categories/200/products');
  await expect(page.getByText('Something went wrong')).toBeVisible();
  await page.clock.fastForward('01:00');
  await expect(products(page)).toBeVisible();
  await page.clock.fastForward('02:00');
  await page.waitForTimeout(500);
  expect(loads).toBe(1);
});

test('when a closed branch has reopened, a reload brings its shoppers back to it', async ({ page, demo }) => {
  const [own] = demo.state.retailer.branches;
  own['isOnline'] = false;
  await page.goto('/categories/200/products');
  await expect(products(page)).toBeVisible();
  own['isOnline'] = true;
  const isBack = page.waitForRequest(/\/branches\/1\//);
  await page.reload();
  await isBack;
  expect(await page.evaluate(() => localStorage.getItem('zentaroBranchAreaId'))).toBe('101');
});

test.describe('in a shop that asks new visitors for their delivery area', () => {
  const { branches } = createRetailer();
  const third = { ...branches[1], id: 3, areas: [{ ...branches[1].areas![0], id: 301 }] };
  test.use({ settings: { chooseAreaOnEnterSite: true }, retailer: { branches: [...branches, third] } });

  test('shoppers of a closed branch see another branch, and aren’t asked for their area', async ({ page, demo }) => {
    const [own] = demo.state.retailer.branches;
    own.isOnline = false;
    await page.clock.install();
    await page.goto('/categories/200/products');
    await products(page).click();
    await expect.poll(() => cartContents(demo)).toHaveLength(1);
    await expect(page.getByRole('dialog')).toHaveCount(0);
    own.isOnline = true;
    let isBack = false;
    page.on('request', request => (isBack ||= request.url().includes('/branches/1/categories/')));
    // The code that notices the reopened branch may not be loaded yet, so this tries several times.
    await expect(async () => {
      await page.clock.fastForward('31:00');
      await expect.poll(() => isBack, { timeout: 3000 }).toBe(true);
    }).toPass();
    await expect(products(page)).toBeVisible();
    expect(await page.evaluate(() => localStorage.getItem('zentaroBranchAreaId'))).toBe('101');
  });
});
