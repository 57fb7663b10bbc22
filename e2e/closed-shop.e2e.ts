import type { Page } from '@playwright/test';
import { expect, follow, test } from './shop.ts';

const products = (page: Page) => page.getByRole('button', { name: /^Add/ }).first();

test('a shop that closes while it is open says so, and opens again by itself', async ({ page, demo }) => {
  await page.clock.install();
  await page.goto('/categories/100/products', { waitUntil: 'networkidle' });
  await expect(products(page)).toBeVisible();
  const { retailer } = demo.state;
  retailer['status'] = 0;
  demo.fail('/products', 503);
  await follow(page, '/categories/200/products');
  await expect(page.getByText('Something went wrong')).toBeVisible();
  await page.clock.fastForward('01:00');
  await expect(page.getByRole('alertdialog')).toContainText('The site is undergoing maintenance');
  retailer['status'] = 2;
  demo.fail('/products', 200);
  await page.clock.fastForward('03:00');
  await expect(products(page)).toBeVisible();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});

test('who shops in a branch that is closed down finds the next one, once', async ({ page, demo }) => {
  await page.clock.install();
  await page.goto('/categories/100/products', { waitUntil: 'networkidle' });
  await expect(products(page)).toBeVisible();
  demo.state.retailer.branches.shift();
  let loads = 0;
  page.on('load', () => loads++);
  const isGone = (url: URL) => url.pathname.includes('/branches/1/');
  await page.route(isGone, route => route.fulfill({ status: 404, json: { error: 'Branch not found' } }));
  await follow(page, '/categories/200/products');
  await expect(page.getByText('Something went wrong')).toBeVisible();
  await page.clock.fastForward('01:00');
  await expect(products(page)).toBeVisible();
  await page.clock.fastForward('02:00');
  await page.waitForTimeout(500);
  expect(loads).toBe(1);
});

test('who finds their branch closed for the day has their area again on the next', async ({ page, demo }) => {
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
