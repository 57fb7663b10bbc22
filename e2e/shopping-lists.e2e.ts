import type { Page } from '@playwright/test';
import type { Demo } from '../demo/server.ts';
import {
  cartContents,
  expect,
  clickLink,
  holdRequests,
  logIn,
  dropResponse,
  shopWithRice,
  test,
  type,
} from './shop.ts';

test.beforeEach(({ page, demo }) => logIn(page, demo));

const row = (page: Page, text: string) => page.locator('list-item', { hasText: text });
const productNamed = ({ state }: Demo, name: string) => state.products.find(({ names }) => names[2].short === name)!;

/** Returns the products of a list at the back end with their quantities, such as "Strawberries 1". */
const listContents = ({ state }: Demo, id: number) =>
  state.shopLists
    .find(list => list.id === id)
    ?.items.map(({ productId, quantity }) => {
      const product = state.products.find(each => each.productId === productId)!;
      return `${product.names[2].short} ${quantity}`;
    });

test('changes to a shopping list reach the cart only with “Add to cart”', async ({ page, demo }) => {
  await page.goto('/shop-lists');
  await page.getByRole('link', { name: 'Every week' }).click();
  const milk = row(page, 'Fresh milk 3%');
  await milk.getByRole('button', { name: 'Increase the amount' }).dblclick();
  await row(page, 'Eggs').getByRole('button', { name: 'Reduce the amount' }).click();
  await expect(row(page, 'Eggs')).toBeHidden();
  await expect.poll(() => listContents(demo, 1)).toContain('Fresh milk 3% 3');
  expect(listContents(demo, 1)).toHaveLength(5);
  expect(cartContents(demo)).toEqual([]);
  await page.getByRole('button', { name: 'Add to cart' }).dblclick();
  await expect(milk).toContainText('3 in cart');
  await expect
    .poll(() => cartContents(demo).sort())
    .toEqual([
      'Bananas 1 Unit',
      'Cottage cheese 5% 1 units',
      'Cucumbers 1 Unit',
      'Fresh milk 3% 3 units',
      'Tomatoes 1 Unit',
    ]);
});

test('a changed quantity on a shopping list is saved even if the page reloads at once', async ({ page, demo }) => {
  await page.goto('/shop-lists/1');
  const milk = row(page, 'Fresh milk 3%');
  // The request for the first tap gets no response. The second change waits for it, so it isn't sent before the reload.
  await page.route(/shopLists\/1\/products/, dropResponse, { times: 1 });
  await milk.getByRole('button', { name: 'Increase the amount' }).click();
  await expect.poll(() => listContents(demo, 1)).toContain('Fresh milk 3% 2');
  await milk.getByRole('button', { name: 'Increase the amount' }).click();
  await page.reload();
  await expect.poll(() => listContents(demo, 1)).toContain('Fresh milk 3% 3');
});

test('a shopping list that is changed while offline is saved once the network is back', async ({ page, demo }) => {
  await page.goto('/shop-lists/1');
  const more = row(page, 'Fresh milk 3%').getByRole('button', { name: 'Increase the amount' });
  await expect(more).toBeVisible();
  const failed = page.waitForEvent('requestfailed', request => request.url().includes('/shopLists/1/products'));
  await page.context().setOffline(true);
  await more.click();
  await failed;
  await page.context().setOffline(false);
  await expect.poll(() => listContents(demo, 1)).toContain('Fresh milk 3% 2');
});

test('an alert appears if the shopper changes a list that was deleted on another device', async ({ page, demo }) => {
  await page.goto('/shop-lists/1');
  const more = row(page, 'Fresh milk 3%').getByRole('button', { name: 'Increase the amount' });
  await expect(more).toBeVisible();
  demo.state.shopLists.splice(0, 1);
  await more.click();
  const message = page.getByRole('alertdialog');
  await expect(message).toContainText('User products list not found');
  await message.getByRole('button').click();
  await expect(page).toHaveURL('/shop-lists');
  await expect(page.getByRole('link', { name: 'Friday dinner' })).toBeVisible();
  // The back end has reported two requests for the deleted list, which are expected here.
  expect(demo.problems.splice(0)).toHaveLength(2);
});

test('a text on a shopping list, such as “Birthday candles”, can be added to the cart', async ({ page, demo }) => {
  const { items } = demo.state.shopLists[0];
  items.push({ productId: 990001, quantity: 2, text: 'Birthday candles' });
  await page.goto('/shop-lists/1');
  const candles = row(page, 'Birthday candles');
  await expect(page.locator('section', { has: candles }).getByRole('heading')).toHaveText('Unknown');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  await candles.getByRole('button', { name: 'Increase the amount' }).click();
  await expect.poll(() => items.at(-1)).toMatchObject({ text: 'Birthday candles', quantity: 3 });
  await page.getByRole('button', { name: 'Add to cart' }).click();
  await expect(candles).toContainText('3 in cart');
  for (let less = 0; less < 3; less++) await candles.getByRole('button', { name: 'Reduce the amount' }).click();
  await expect(candles).toBeHidden();
  await expect.poll(() => demo.state.shopLists[0].items.some(({ text }) => text)).toBe(false);
});

test('a shopping list created from the cart keeps the weight of the products', async ({ page, demo }) => {
  const { weight } = productNamed(demo, 'Tomatoes');
  await page.goto('/search/tomatoes');
  const tile = page.locator('qv-product-tile', { hasText: 'Tomatoes' }).first();
  await tile.getByRole('button', { name: 'Add' }).click();
  await tile.getByRole('button', { name: 'kg' }).click();
  await type(tile.getByRole('textbox'), '1,5');
  await expect.poll(() => cartContents(demo)).toEqual(['Tomatoes 1.5 Weight']);
  await page.goto('/shop-lists');
  await page.getByRole('button', { name: 'Create new shopping list' }).click();
  await page.getByRole('dialog').getByRole('textbox').fill('Sauce');
  await page.getByRole('dialog').getByRole('button', { name: 'Create' }).click();
  await page.getByRole('alertdialog').getByRole('button').click();
  expect(listContents(demo, 3)).toEqual([`Tomatoes ${1.5 / weight!}`]);
  await page.getByRole('link', { name: 'Sauce' }).click();
  await page.getByRole('button', { name: 'Add to cart' }).click();
  await expect.poll(() => cartContents(demo)).toEqual(['Tomatoes 3 Weight']);
});

test('removing the last product of a shopping list deletes the list', async ({ page, demo }) => {
  await page.goto('/');
  await clickLink(page, '/shop-lists/2');
  await expect(page.getByRole('heading', { name: 'Friday dinner' })).toBeVisible();
  await page.getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('button', { name: 'Create new shopping list' }).dblclick();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('button', { name: 'Create' }).click();
  await expect(dialog).toContainText('Please enter list name');
  demo.fail('/shopLists', 500);
  await dialog.getByRole('textbox').fill('Picnic');
  await dialog.getByRole('button', { name: 'Create' }).click();
  await page.getByRole('alertdialog').getByRole('button').last().click();
  demo.fail('/shopLists', 200);
  await dialog.getByRole('button', { name: 'Create' }).click();
  await expect(page.getByRole('alertdialog')).toContainText('A new shopping list was created');
  await page.getByRole('alertdialog').getByRole('button').click();
  const { id, items } = demo.state.shopLists.find(({ name }) => name === 'Picnic')!;
  items.push({ productId: productNamed(demo, 'Lemons').productId, quantity: 1 });
  await page.getByRole('link', { name: 'Picnic' }).click();
  await row(page, 'Lemons').getByRole('button', { name: 'Reduce the amount' }).click();
  await expect(page.getByRole('link', { name: 'Every week' })).toBeVisible();
  await expect(page.getByRole('link', { name: 'Picnic' })).toBeHidden();
  expect(listContents(demo, id)).toBeUndefined();
  await page.goBack();
  await expect(page).toHaveURL('/');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});

test.describe('if products on shopping lists can be ticked', () => {
  // If the setting is true, lists are sorted like the cart, and their products have no tick boxes.
  test.use({ settings: { sortCartByCategories: false } });

  test('an unticked product isn’t added to the cart, even after a reload', async ({ page, demo }) => {
    await page.goto('/shop-lists/1');
    const eggs = row(page, 'Eggs').getByRole('checkbox');
    await eggs.uncheck();
    await page.reload();
    await expect(row(page, 'Fresh milk 3%').getByRole('checkbox')).toBeChecked();
    await expect(eggs).not.toBeChecked();
    await page.getByRole('button', { name: 'Add to cart' }).click();
    await expect.poll(() => cartContents(demo)).toHaveLength(5);
    expect(cartContents(demo).join()).not.toContain('Eggs');
  });

  test('“Add to cart” shows an alert if the shopper has yet to choose how a ticked product is cut', async ({
    page,
    demo,
  }) => {
    const cut = demo.state.products.find(({ productProperties }) => productProperties?.length)!;
    demo.state.shopLists[0].items.push({ productId: cut.productId, quantity: 1 });
    await page.goto('/shop-lists/1');
    const boxes = page.getByRole('checkbox');
    await expect(boxes).toHaveCount(demo.state.shopLists[0].items.length);
    for (const box of await boxes.all()) await box.uncheck();
    await row(page, 'Bananas').getByRole('checkbox').check();
    const cutRow = row(page, cut.names[2].short);
    await cutRow.getByRole('checkbox').check();
    await page.getByRole('button', { name: 'Add to cart' }).click();
    await expect(page.getByRole('alertdialog')).toContainText(cut.names[2].short);
    await page.getByRole('alertdialog').getByRole('button').click();
    await cutRow.getByRole('checkbox').uncheck();
    await page.getByRole('button', { name: 'Add to cart' }).click();
    await expect.poll(() => cartContents(demo)).toEqual(['Bananas 1 Unit']);
  });
});

test('only ticked products from “Products I usually purchase” are added to the cart', async ({ page, demo }) => {
  demo.fail('/smart-list', 500);
  await page.goto('/smart-list');
  const retry = page.getByRole('button', { name: 'Retry' });
  await expect(retry).toBeVisible();
  demo.fail('/smart-list', 200);
  await retry.click();
  await page.getByRole('button', { name: 'Add to cart' }).click();
  await expect(page.getByRole('alertdialog')).toContainText('No products were selected');
  await page.getByRole('alertdialog').getByRole('button').click();
  const bananas = row(page, 'Bananas');
  await bananas.getByRole('checkbox').check();
  await bananas.getByRole('button', { name: 'Increase the amount' }).click();
  expect(cartContents(demo)).toEqual([]);
  await page.getByRole('button', { name: 'Add to cart' }).click();
  await expect(page).toHaveURL(/\/cart/);
  await expect.poll(() => cartContents(demo)).toEqual(['Bananas 5 Unit']);
  await page.goBack();
  await expect(bananas.getByRole('checkbox')).toBeDisabled();
  await expect(bananas).toContainText('5 in cart');
});

test('the cart doesn’t open after “Add to cart” if the shopper has already gone “back”', async ({ page, demo }) => {
  await page.goto('/');
  await clickLink(page, '/smart-list');
  await row(page, 'Bananas').getByRole('checkbox').check();
  const add = page.getByRole('button', { name: 'Add to cart' });
  await add.evaluate((button: HTMLElement) => {
    button.click();
    history.back();
  });
  await expect.poll(() => cartContents(demo)).toHaveLength(1);
  // Leaves time for the cart to open, which mustn't happen.
  await page.waitForTimeout(1000);
  await expect(page).toHaveURL(`${demo.url}/`);
});

test('a product can be added to an existing shopping list and to a new one', async ({ page, demo }) => {
  await page.goto(`/?catalogProduct=${productNamed(demo, 'Strawberries').productId}`);
  const add = page.getByRole('button', { name: 'Add to list' });
  await add.dblclick();
  const choice = page.getByRole('dialog').last();
  await choice.getByRole('combobox').selectOption('Friday dinner');
  await choice.getByRole('button', { name: 'Add products' }).click();
  await expect(page.getByRole('alertdialog')).toContainText('Product added to your shopping list');
  await page.getByRole('alertdialog').getByRole('button').click();
  expect(listContents(demo, 2)).toEqual(['Strawberries 1']);
  await add.click();
  await expect(choice).toContainText('Saved in Friday dinner');
  await choice.getByRole('button', { name: 'Create new list' }).click();
  await choice.getByRole('textbox').fill('Cake');
  await choice.getByRole('button', { name: 'Create list' }).click();
  await expect(page.getByRole('alertdialog')).toContainText('Product added to your shopping list');
  expect(listContents(demo, 3)).toEqual(['Strawberries 1']);
});

test.describe('if the back end leaves out empty lists', () => {
  test.use({ dialect: 'no-empty-lists' });

  test('a product that is on every shopping list can be added to a new one', async ({ page, demo }) => {
    demo.state.shopLists.splice(1);
    await page.goto(`/?catalogProduct=${productNamed(demo, 'Fresh milk 3%').productId}`);
    await page.getByRole('button', { name: 'Add to list' }).click();
    await expect(page.getByRole('dialog').last()).toContainText('Saved in Every week');
    await expect(page.getByRole('button', { name: 'Create list' })).toBeVisible();
  });
});

test('creating a shopping list from the cart waits until the cart is loaded', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  const answer = await holdRequests(page, /\/carts/);
  await page.goto('/shop-lists');
  await page.getByRole('button', { name: 'Create new shopping list' }).click();
  await page.getByRole('dialog').getByRole('textbox').fill('Weekend');
  const create = page.getByRole('dialog').getByRole('button', { name: 'Create' });
  await create.click();
  await expect(create).toHaveAttribute('aria-busy', 'true');
  await answer();
  await expect.poll(() => listContents(demo, 3)).toEqual(['Basmati rice 10']);
});

test('typing a new name for a shopping list isn’t interrupted when another list is deleted', async ({ page }) => {
  await page.goto('/shop-lists');
  const [weekly, dinner] = [page.locator('#shopList-1'), page.locator('#shopList-2')];
  await dinner.waitFor();
  const answer = await holdRequests(page, /\/shopLists\?/);
  await dinner.locator('.delete').dispatchEvent('click');
  await weekly.locator('.edit').dispatchEvent('click');
  const name = weekly.getByRole('textbox');
  await type(name, 'Sunday');
  await answer();
  await expect(dinner).toHaveCount(0);
  await expect(name).toHaveValue('Sunday');
});

test('the new name of a shopping list stays in its field if it can’t be saved', async ({ page, demo }) => {
  demo.state.shopLists[0].items[0].comments = 'Yellow ones';
  await page.goto('/shop-lists');
  const weekly = page.locator('#shopList-1');
  // This button is hidden until a swipe uncovers it.
  await weekly.locator('.edit').dispatchEvent('click');
  const name = weekly.getByRole('textbox');
  demo.fail('/shopLists/1', 500);
  await type(name, 'Sunday');
  await name.press('Enter');
  const told = page.getByRole('alertdialog');
  await told.getByRole('button').click();
  demo.fail('/shopLists/1', 200);
  await expect(name).toHaveValue('Sunday');
  await name.press('Enter');
  await weekly.getByRole('link', { name: 'Sunday' }).click();

  await page.getByRole('button', { name: 'Yellow ones' }).click();
  const comment = page.getByRole('dialog').getByRole('textbox');
  const save = page.getByRole('dialog').getByRole('button', { name: 'Save' });
  await comment.fill('Green ones');
  demo.fail('/shopLists/1/products', 500);
  await save.click();
  await told.getByRole('button').click();
  demo.fail('/shopLists/1/products', 200);
  await expect(comment).toHaveValue('Green ones');
  await save.click();
  await expect.poll(() => demo.state.shopLists[0].items.map(({ comments }) => comments)).toContain('Green ones');
});
