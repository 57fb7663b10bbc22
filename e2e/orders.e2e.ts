import type { Page } from '@playwright/test';
import type { Demo } from '../demo/server.ts';
import { editedIds, openOrder } from './placed-order.ts';
import {
  cartContents,
  expect,
  clickLink,
  holdRequests,
  logIn,
  blockScript,
  nextButton,
  shopWithRice,
  test,
} from './shop.ts';

/** Opens the shop for the sample shopper, who is editing an open order. */
async function editOrder(page: Page, { state }: Demo, stored: Record<string, string>) {
  const order = state.orders.findLast(({ userId, statusId }) => userId === 501 && statusId === 1)!;
  state.sessions.set('token', 501);
  state.carts.set(1, { id: 1, owner: 501, lines: new Map(), editOrderId: order.id });
  const login = { serverCartId: '1', userLoginData: '{"uid":501,"token":"token","email":""}' };
  await page.addInitScript(
    values => {
      if (sessionStorage['begun']) return;
      sessionStorage['begun'] = 'yes';
      Object.assign(localStorage, values);
    },
    { ...login, ...stored },
  );
  await page.goto('/');
  return order;
}

const inCart = ({ state }: Demo) =>
  [...state.carts.get(1)!.lines.values()].map(({ retailerProductId }) => retailerProductId).sort();

test('a shopper who edits an order from another branch is taken to that branch', async ({ page, demo }) => {
  const branch = { zentaroBranchId: '2', zentaroBranchAreaId: '201' };
  const order = await editOrder(page, demo, { ...branch, zentaroAddEditOrderLines: '1' });
  demo.delay(`/orders/${order.id}`, 2000);
  const isRead = page.waitForResponse(/branches\/1\/carts/);
  await page.getByRole('button', { name: 'OK' }).click();
  await expect(page).toHaveURL(/\/cart/);
  await isRead;
  await page.waitForTimeout(300);
  // The order's products are still loading, so the cart doesn't say that it is empty.
  await expect(page.getByText('Your time is precious')).toBeHidden();
  await expect.poll(() => inCart(demo)).toEqual(order.lines!.map(({ product }) => product!.id).sort());
  expect(
    await page.evaluate(() => [localStorage['zentaroBranchId'], localStorage['zentaroAddEditOrderLines']]),
  ).toEqual(['1', undefined]);
  await expect(page.getByRole('alertdialog')).toBeHidden();
});

test('an alert appears if the order that the shopper is editing can no longer be changed', async ({ page, demo }) => {
  demo.state.orders.at(-1)!.isCustomerEditBlocked = true;
  await editOrder(page, demo, {});
  await page.getByRole('button', { name: 'OK' }).click();
  await expect(page.getByRole('alertdialog')).toContainText('Your order can no longer be changed');
  await expect.poll(() => demo.state.carts.get(1)!.editOrderId).toBeUndefined();
});

test('a shopper can continue to edit an order after a reload', async ({ page, demo }) => {
  const { state } = demo;
  const order = state.orders.findLast(({ userId, statusId }) => userId === 501 && statusId === 1)!;
  await logIn(page, demo);
  await page.goto('/');
  order.lines!.find(({ name }) => name?.startsWith('Sourdough'))!.product!.branch!.isActive = false;
  await page.getByRole('button', { name: 'Edit order' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Edit order' }).click();
  await expect(page.locator('cart-line', { hasText: 'Sourdough' })).toBeVisible();
  await expect.poll(() => cartContents(demo)).toHaveLength(order.itemsCount!);
  const milk = page.locator('cart-line', { hasText: 'Fresh milk 3%' });
  await milk.getByRole('button', { name: 'Increase the amount' }).click();
  await page.reload();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await expect(page.getByRole('main')).toContainText(`Order ${order.id}`);
  await expect.poll(() => cartContents(demo)).toContain('Fresh milk 3% 3 units');
  expect(cartContents(demo)).toHaveLength(order.itemsCount!);

  await page.getByRole('button', { name: 'Cancel update' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel update' }).click();
  await expect.poll(() => cartContents(demo)).toEqual([]);
  await expect.poll(() => [...state.carts.values()].map(({ editOrderId }) => editOrderId)).toEqual([undefined]);
  expect(order.statusId).toBe(1);
});

test('if “Edit order” gets no response, the order’s products aren’t mixed with the cart', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  const order = demo.state.orders.findLast(({ userId, statusId }) => userId === 501 && statusId === 1)!;
  const [own] = demo.state.carts.keys();
  // The back end receives the request, but its response is lost.
  await page.route(/\/reopen\//, async route => {
    await route.fetch();
    await route.abort();
  });
  await page.route(/\/cancelEdit\//, route => route.abort());
  await page.goto('/');
  await page.getByRole('button', { name: 'Edit order' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Edit order' }).click();
  const ok = page.getByRole('alertdialog').getByRole('button', { name: 'OK' });
  // The first alert reports the failure, the second says that the order is being edited nevertheless.
  for (let alert = 0; alert < 2; alert++) await ok.click();
  const { id } = [...demo.state.carts.values()].find(({ editOrderId }) => editOrderId)!;
  await expect.poll(() => cartContents(demo, id)).toHaveLength(order.itemsCount!);
  expect(cartContents(demo, id).join()).not.toContain('rice');
  expect(cartContents(demo, own).join()).toContain('rice');
});

test('the cart of an edited order opens after a dialog about a product that no longer exists', async ({
  page,
  demo,
}) => {
  await logIn(page, demo);
  const { lines } = openOrder(demo);
  lines!.find(({ name }) => name?.startsWith('Sourdough'))!.product = undefined;
  await page.goto('/');
  await page.getByRole('button', { name: 'Edit order' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Edit order' }).click();
  const notice = page.getByRole('dialog').filter({ hasText: 'Sourdough' });
  await notice.waitFor();
  await expect.poll(() => cartContents(demo)).not.toHaveLength(0);
  await notice.getByRole('button', { name: 'OK' }).click();
  await expect(page).toHaveURL(/\/cart$/);
});

test('a double tap on “Edit order” sends only one request', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  const { id } = demo.state.orders.findLast(({ userId, statusId }) => userId === 501 && statusId === 1)!;
  await page.goto('/');
  const begun: string[] = [];
  page.on('request', request => request.url().includes('/reopen/') && begun.push(request.url()));
  await page.getByRole('button', { name: 'Edit order' }).click();
  const edit = page.getByRole('dialog').getByRole('button', { name: 'Edit order' });
  await edit.waitFor();
  demo.fail(`/orders/${id}`, 500);
  await edit.evaluate((button: HTMLElement) => [1, 2].forEach(() => button.click()));
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await expect(page.getByRole('dialog')).toBeHidden();
  expect(begun).toHaveLength(1);
  expect(cartContents(demo).join()).toContain('rice');
});

test('“Update order” has no effect while the order is still loading', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  const order = demo.state.orders.findLast(({ userId, statusId }) => userId === 501 && statusId === 1)!;
  const [shared] = demo.state.carts.values();
  shared.editOrderId = order.id;
  demo.delay(`/orders/${order.id}`, 4000);
  await page.goto('/cart');
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  const update = page.getByRole('button', { name: /^Update order/ });
  await expect(update).toHaveAttribute('aria-busy', 'true');
  await expect(page.locator('next-delivery')).toHaveCount(0);
  await update.press('Enter');
  await expect(page.locator('qv-order-in-edit')).toContainText(`Order ${order.id}`);
  await expect(update).not.toHaveAttribute('aria-busy', 'true');
  await expect(page).toHaveURL('/cart');
  await expect(page.getByRole('main')).not.toContainText('has been updated');
});

test('“Update order” shows an alert if the program code for it can’t be loaded', async ({ page, demo, inApp }) => {
  await blockScript(page, inApp, /\/edit-entry-[^/]*\.js$/);
  await shopWithRice(page, demo);
  const order = demo.state.orders.findLast(({ userId, statusId }) => userId === 501 && statusId === 1)!;
  const [shared] = demo.state.carts.values();
  shared.editOrderId = order.id;
  await page.goto('/cart');
  await page.getByRole('button', { name: /^Update order/ }).click();
  await expect(page.getByRole('alertdialog')).toContainText('No Internet connection');
  await expect(page).toHaveURL('/cart');
});

test('a shopper who is editing an order can’t open the checkout for a new order', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  await page.goto('/cart/checkout/delivery/address');
  await expect(nextButton(page)).toBeVisible();
  await clickLink(page, '/');
  await page.getByRole('button', { name: 'Edit order' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Edit order' }).click();
  await expect(page.locator('cart-line', { hasText: 'Fresh milk 3%' })).toBeVisible();
  await page.goBack();
  await expect(page).toHaveURL('/');
  await page.goBack();
  // The checkout is the first page in the history, and "back" must not open it.
  await page.waitForTimeout(1000);
  await expect(page).toHaveURL(/\/(cart)?$/);
  await page.goto('/cart/checkout/delivery/address');
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await expect(page).toHaveURL('/cart');
  await expect(page.getByRole('button', { name: /^Update order/ })).toBeVisible();
});

test('if the shopper edits two orders on two devices, their products aren’t mixed up', async ({ page, demo }) => {
  const { carts, orders, products } = demo.state;
  const [other, order] = orders.filter(({ userId }) => userId === 501).slice(-2);
  await shopWithRice(page, demo);
  await page.clock.install();
  await page.goto(`/orders-history/${order.id}`);
  await page.getByRole('button', { name: 'Edit order' }).click();
  const edit = page.getByRole('dialog').getByRole('button', { name: 'Edit order' });
  await expect(edit).toBeVisible();
  const [shared] = carts.values();
  const { id } = products.find(({ names }) => names[2].short === 'Jasmine rice')!;
  shared.editOrderId = other.id;
  shared.lines.set(String(id), { retailerProductId: id, quantity: 2, type: 1 });
  await page.clock.fastForward(5000);
  await edit.click();
  const ordered = order.lines!.filter(({ type }) => type === 1).length;
  await expect.poll(() => [...editedIds(demo), cartContents(demo).length]).toEqual([order.id, ordered]);
  expect(cartContents(demo).join()).not.toContain('rice');
});

test('a shopper who opens another screen while an order to edit is loading stays there', async ({ page, demo }) => {
  const { id } = demo.state.orders.findLast(({ userId, statusId }) => userId === 501 && statusId === 1)!;
  const answer = await holdRequests(page, new RegExp(`/orders/${id}`));
  await editOrder(page, demo, {});
  await page.getByRole('button', { name: 'OK' }).click();
  // The alert covers the page until it has closed.
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  await clickLink(page, '/search/milk');
  await expect(page.locator('qv-product-tile').first()).toBeVisible();
  await answer();
  await expect(page).toHaveURL(/search\/milk/);
});
