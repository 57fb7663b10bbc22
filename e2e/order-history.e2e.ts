import type { Page } from '@playwright/test';
import { lineOf } from '../demo/data/orders.ts';
import type { Demo } from '../demo/server.ts';
import { cartContents, expect, clickLink, holdRequests, logIn, collectQueries, test, type } from './shop.ts';

test.beforeEach(({ page, demo }) => logIn(page, demo));

const ordersOf = ({ state }: Demo) => state.orders.filter(({ userId }) => userId === 501);
const entry = (page: Page, id: number) => page.getByRole('listitem').filter({ hasText: `Order ${id}` });

test('a shopper can cancel an order, and the order history shows it as cancelled', async ({ page, demo }) => {
  const { id, paymentData } = ordersOf(demo).at(-1)!;
  paymentData!.secondaryPayments = [{ paymentMethodId: 34, initialAmount: 20 }];
  await page.goto('/orders-history');
  await expect(entry(page, id)).toContainText('New order');
  await expect(entry(page, id).getByRole('link', { name: 'Add to cart' })).toBeHidden();
  const edit = entry(page, id).getByRole('button', { name: 'Edit order' });
  await edit.click();
  await page.getByRole('dialog').waitFor();
  await page.keyboard.press('Escape');
  await expect(edit).toBeFocused();
  await entry(page, id).getByRole('link', { name: 'Order details' }).click();
  await expect(page.getByRole('main')).toContainText('Total (estimated)');
  await page.getByRole('button', { name: 'Cancel order' }).dblclick();
  const dialog = page.getByRole('dialog');
  await expect(dialog).toContainText('BUYME₪20.00');
  demo.fail('/_cancel', 500);
  await dialog.getByRole('button', { name: 'Cancel Order' }).click();
  await page.getByRole('alertdialog').getByRole('button').last().click();
  demo.fail('/_cancel', 200);
  const cancellations = collectQueries(page, /_cancel/);
  await dialog.getByRole('button', { name: 'Cancel Order' }).dblclick();
  await expect(dialog).toContainText('Your order was cancelled');
  expect(cancellations).toHaveLength(1);
  await expect(dialog).toContainText('will not be charged');
  await expect(dialog).toContainText('A confirmation email was sent to dana@greenbasket.example');
  await dialog.getByRole('button', { name: 'Close' }).click();
  await expect(page.getByRole('main')).toContainText('Cancelled');
  await expect(page.getByRole('button', { name: 'Cancel order' })).toBeHidden();
  await page.goBack();
  await expect(entry(page, id)).toContainText('Cancelled');
});

test('after a cancellation, the order appears as cancelled even if it fails to reload', async ({ page, demo }) => {
  const { id, paymentData } = ordersOf(demo).at(-1)!;
  paymentData!.mainPayment!.paymentMethodId = 8;
  await page.goto(`/orders-history/${id}`);
  await page.getByRole('button', { name: 'Cancel order' }).click();
  demo.fail(`/orders/${id}`, 500);
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('button', { name: 'Cancel Order' }).click();
  await expect(dialog).toContainText('Your order was cancelled');
  await expect(dialog).not.toContainText('will not be charged');
  await dialog.getByRole('button', { name: 'Close' }).click();
  await expect(page.getByRole('main')).toContainText('Cancelled');
  await expect(page.getByRole('button', { name: 'Cancel order' })).toBeHidden();
});

test('an order cancelled on another device also appears as cancelled on this device', async ({ page, demo }) => {
  const order = ordersOf(demo).at(-1)!;
  const edit = page.getByRole('button', { name: 'Edit order' });
  await page.goto(`/orders-history/${order.id}`);
  await edit.click();
  order.statusId = 4;
  await page.getByRole('dialog').getByRole('button', { name: 'Edit order' }).click();
  await page.getByRole('alertdialog').getByRole('button').click();
  await expect(page.getByRole('main')).toContainText('Cancelled');
  await expect(edit).toBeHidden();

  order.statusId = 1;
  await page.reload();
  await expect(edit).toBeVisible();
  order.statusId = 4;
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await expect(edit).toBeHidden();
});

for (const path of ['', '/:id'])
  test(`the button “Edit order” looks busy until its dialog opens (/orders-history${path})`, async ({ page, demo }) => {
    const { id } = ordersOf(demo).at(-1)!;
    await page.goto(`/orders-history${path.replace(':id', String(id))}`);
    const edit = page.getByRole('button', { name: 'Edit order' }).first();
    await edit.waitFor();
    const release = await holdRequests(page, /\/carts/);
    const checked = page.waitForResponse(/isCustomerEditBlocked/);
    await edit.click();
    await checked;
    await expect(edit).toHaveAttribute('aria-busy', 'true');
    await release();
    await page.getByRole('dialog').getByRole('button').last().click();
    await expect(edit).toHaveAttribute('aria-busy', 'false');
  });

test('an order that can no longer be changed has no “Edit order” button', async ({ page, demo }) => {
  const reduced = ordersOf(demo).find(({ lines }) => lines!.some(({ isLineWithSale }) => isLineWithSale))!;
  await page.goto(`/orders-history/${reduced.id}`);
  await expect(page.getByText('Regular price').first()).toBeAttached();
  await expect(page.getByRole('button', { name: 'Edit order' })).toHaveCount(0);
  // Texts that only screen readers read, such as "Regular price", don't make the page higher than the window.
  expect(await page.evaluate(() => document.documentElement.scrollHeight - innerHeight)).toBe(0);
});

test('a long order history loads more orders while the shopper scrolls', async ({ page, demo }) => {
  const { orders } = demo.state;
  const [first] = ordersOf(demo);
  for (let id = 1; id <= 30; id++)
    orders.unshift({ ...first, id, timePlaced: `2024-01-${String(id).padStart(2, '0')}` });
  demo.fail('/users/501/orders', 500);
  await page.goto('/orders-history');
  const retry = page.getByRole('main').getByRole('button', { name: 'Retry' });
  await expect(retry).toBeVisible();
  demo.fail('/users/501/orders', 200);
  await retry.click();
  await expect(entry(page, first.id)).toBeVisible();
  await expect(async () => {
    await page.locator('#main').evaluate(main => main.scrollTo(0, main.scrollHeight));
    await expect(page.locator('qv-orders-history li.card')).toHaveCount(35, { timeout: 500 });
  }).toPass();
});

test('“back” to a long order returns to the same position in the order', async ({ page, demo }) => {
  const order = ordersOf(demo).at(-1)!;
  order.lines = demo.state.products.slice(0, 120).map((product, at) => lineOf(product, 2, 9000 + at));
  await page.goto(`/orders-history/${order.id}`);
  const rows = page.locator('near-rows li');
  await rows.first().waitFor();
  for (let turns = 0; turns < 8; turns++) {
    await page.getByRole('main').evaluate(main => main.scrollBy(0, 800));
    await page.waitForTimeout(100);
  }
  const seen = () =>
    rows.evaluateAll(all => all.find(row => row.getBoundingClientRect().top > innerHeight / 3)?.textContent);
  const before = await seen();
  await page.getByRole('link', { name: 'Specials' }).click();
  await expect(page).toHaveURL('/specials');
  await page.goBack();
  await expect.poll(seen).toBe(before);
});

test('a past order shows replaced products, and can be saved as a shopping list', async ({ page, demo }) => {
  const order = ordersOf(demo).find(({ lines }) => lines!.some(({ substituteId }) => substituteId))!;
  order.substitutePreferences = undefined;
  // Only lines near the visible part of the page are rendered.
  await page.setViewportSize({ width: 390, height: 2000 });
  await page.goto(`/orders-history/${order.id}`);
  await expect(page.getByRole('main')).toContainText(/Substitutions\s*Not chosen/);
  const line = (name: string) => page.locator('history-line', { hasText: name });
  await expect(line('Tomatoes')).toContainText(/8 units\s*₪8.28.*1.28 kg\s*₪8.83/s);
  await expect(line('Labneh')).toContainText(/Replaced with.*--.*1 unit/s);
  await expect(line('Challah')).toContainText(/Out of stock.*1 unit.*--/s);
  await expect(line('Lemons')).toContainText('New product');
  await expect(line('Delivery').getByRole('button', { name: 'Delivery' })).toBeDisabled();

  await page.getByRole('button', { name: 'Add to shopping list' }).dblclick();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('button', { name: 'Create list' }).click();
  await expect(dialog).toContainText('Please enter list name');
  await dialog.getByLabel('Shopping list name').fill('Again');
  demo.fail('/products', 500, { error: 'Too busy' });
  await dialog.getByRole('button', { name: 'Create list' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  demo.fail('/products', 200);
  await dialog.getByRole('button', { name: 'Create list' }).click();
  await expect(page.getByRole('alertdialog')).toContainText('Your shopping list was updated');
  const lists = demo.state.shopLists.filter(({ name }) => name === 'Again');
  expect(lists.map(({ items }) => items.length)).toEqual([7]);
});

test('a past order shows the weight of a product that is no longer sold', async ({ page, demo }) => {
  const order = ordersOf(demo).find(({ lines }) => lines!.some(({ substituteId }) => substituteId))!;
  order.lines!.find(({ name }) => name === 'Cucumbers')!.product = undefined;
  await page.goto(`/orders-history/${order.id}`);
  await expect(page.locator('history-line', { hasText: 'Cucumbers' })).toContainText(/880 g.*810 g/s);
});

test('the selected products of a past order can be added to the cart', async ({ page, demo }) => {
  const order = ordersOf(demo).find(({ lines }) => lines!.some(({ substituteId }) => substituteId))!;
  order.lines!.push(lineOf(demo.state.coupons[0].coupon!, 1, 1, 3));
  await page.goto(`/orders/${order.id}`);
  const line = (name: string) => page.locator('list-item', { hasText: name });
  const buy = page.getByRole('button', { name: 'Add to cart' });
  await expect(line('Coffee break')).not.toContainText('₪');
  // The delivery fee isn't a product that can be bought again.
  await expect(line('Delivery').getByRole('button', { name: 'Delivery' })).toBeDisabled();
  await buy.click();
  await expect(page.getByRole('alertdialog')).toContainText('No products were selected');
  await page.getByRole('button', { name: 'OK' }).click();

  await line('Cottage').getByRole('checkbox').check();
  await line('Cottage').getByRole('button', { name: 'Increase the amount' }).click();
  await line('Tomatoes').getByRole('checkbox').check();
  await line('Tomatoes').getByRole('button', { name: 'kg' }).click();
  await expect(line('Tomatoes').getByRole('textbox')).toHaveValue('1.2');
  await line('Tomatoes').getByRole('button', { name: 'Unit' }).click();
  await expect(line('Tomatoes').getByRole('textbox')).toHaveValue('8');
  await type(line('Tomatoes').getByRole('textbox'), '3');
  await page.waitForTimeout(500);
  expect(cartContents(demo)).toEqual([]);
  await expect(page.getByRole('main')).toContainText('2 items');
  await buy.click();
  await expect(page).toHaveURL(/\/cart/);
  await expect.poll(() => cartContents(demo).sort()).toEqual(['Cottage cheese 5% 4 units', 'Tomatoes 3 Unit']);

  // Removing a product from the cart also deselects it in the past order.
  const less = page.locator('cart-line', { hasText: 'Tomatoes' }).getByRole('button', { name: 'Reduce the amount' });
  for (let left = 3; left; left--) await less.click();
  await expect.poll(() => cartContents(demo)).toEqual(['Cottage cheese 5% 4 units']);
  await page.goBack();
  await expect(line('Cottage')).toContainText('4 in cart');
  await expect(line('Tomatoes').getByRole('checkbox')).not.toBeChecked();
  await page.getByLabel('All', { exact: true }).check();
  await expect(line('Cottage').getByRole('checkbox')).toBeDisabled();
  await buy.click();
  await expect.poll(() => cartContents(demo)).toHaveLength(8);
  expect(cartContents(demo)).toContain('Cottage cheese 5% 4 units');
  // In the past order, the store replaced the cottage cheese with labneh.
  expect(cartContents(demo).join()).not.toContain('Labneh');
});

test('products selected in a past order stay selected after a reload', async ({ page, demo }) => {
  const { id } = ordersOf(demo).find(({ lines }) => lines!.some(({ name }) => name?.includes('Cottage')))!;
  const line = page.locator('list-item', { hasText: 'Cottage' });
  await page.goto(`/orders/${id}`);
  await line.getByRole('checkbox').check();
  const quantity = line.getByRole('textbox');
  const ordered = await quantity.inputValue();
  await line.getByRole('button', { name: 'Increase the amount' }).click();
  await expect(quantity).not.toHaveValue(ordered);
  const chosen = await quantity.inputValue();
  await page.reload();
  await expect(line.getByRole('checkbox')).toBeChecked();
  await expect(quantity).toHaveValue(chosen);
  await clickLink(page, '/specials');
  await expect(line).toHaveCount(0);
  await clickLink(page, `/orders/${id}`);
  await expect(line.getByRole('checkbox')).not.toBeChecked();
});

test('a product from a past order that is now out of stock can be replaced by another', async ({ page, demo }) => {
  demo.state.products.find(({ names }) => names[2].short === 'Tomatoes')!.branch.isOutOfStock = true;
  const order = ordersOf(demo).find(({ lines }) => lines!.some(({ substituteId }) => substituteId))!;
  await page.goto(`/orders/${order.id}`);
  await page.locator('list-item', { hasText: 'Tomatoes' }).getByRole('button', { name: 'Replace' }).click();
  const offer = page.getByRole('dialog').locator('qv-product-tile', { hasText: 'Red peppers' });
  await offer.getByRole('button', { name: 'Replace' }).click();
  await expect.poll(() => cartContents(demo)).toEqual(['Red peppers 8 Unit']);
});

test('the home screen shows the next order to be delivered, not a newer cancelled one', async ({ page, demo }) => {
  const order = ordersOf(demo).at(-1)!;
  demo.state.orders.push({ ...order, id: order.id + 1, statusId: 4 });
  await page.goto('/');
  await expect(page.locator('home-page-bubble')).toContainText(`Order ${order.id}`);
  await expect(page.locator('open-order')).toContainText(',');
  // Orders that a carrier brings, for example, have no slot.
  Object.assign(order, { shippingTimeFrom: undefined, shippingTimeTo: undefined });
  await page.reload();
  await expect(page.locator('open-order')).toContainText('Received');
  await expect(page.locator('open-order')).not.toContainText(',');
});

test('the home screen says within how many days an order without a slot can be picked up', async ({ page, demo }) => {
  Object.assign(ordersOf(demo).at(-1)!, { branchAreaTypeId: 5, deliveryTimeTypeId: 3, deliveryTimeDaysRange: 2 });
  await page.goto('/');
  await expect(page.locator('open-order')).toContainText('Pickup within 2 business days');
});

test('saving an order as a shopping list first asks for missing options of its products', async ({ page, demo }) => {
  const order = ordersOf(demo)[0];
  const product = order.lines!.find(({ product }) => product)!.product!;
  product.productProperties = [{ id: 1, names: {}, values: [] }] as never;
  await page.goto(`/orders-history/${order.id}`);
  await page.getByRole('button', { name: 'Add to shopping list' }).click();
  const question = page.getByRole('alertdialog', { name: 'Dear customer' });
  await expect(question).toContainText(product.names![2]!.short!);
  await question.getByRole('button', { name: 'More details' }).click();
  await expect(page).toHaveURL(new RegExp(`/orders/${order.id}$`));
});
