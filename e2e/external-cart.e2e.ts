import { cartContents, expect, test } from './shop.ts';

test('a link on another website opens a dialog with products to add to the cart', async ({ page, demo }) => {
  const code = (name: string) => demo.state.products.find(({ names }) => names[2].short === name)!.localBarcode;
  const wanted = `${code('Bananas')},4;${code('Fresh milk 3%')},-5;${code('Lemons')},x;${code('Tomatoes')},1.5;nonsense;999,1`;
  const address = `/?externalCart=${encodeURIComponent(wanted)}&externalName=${encodeURIComponent('<b>Soups</b>')}`;
  await page.goto(address);
  const dialog = page.getByRole('dialog');
  await expect(dialog.getByRole('heading', { name: '<b>Soups</b>' })).toBeVisible();
  await expect(dialog).toContainText('could not identify 1 more product');
  await dialog.getByRole('button', { name: 'Add 4', exact: true }).click();
  await expect.poll(() => cartContents(demo)).toEqual(['Bananas 4 Unit']);
  await dialog.getByRole('button', { name: 'Finish & go to cart' }).click();
  await expect(page).toHaveURL(/\/cart$/);
  await page.goBack();
  await expect(dialog).toContainText('Added to cart');
  await dialog.getByRole('button', { name: 'Add 4 items to cart' }).dblclick();
  await expect(page).toHaveURL(/\/cart$/);
  const all = ['Bananas 4 Unit', 'Fresh milk 3% 1 units', 'Lemons 1 Unit', 'Tomatoes 1.5 Weight'];
  await expect.poll(() => cartContents(demo).sort()).toEqual(all);
  // Nothing is added twice.
  await page.goBack();
  await dialog.getByRole('button', { name: 'Add 4 items to cart' }).click();
  await expect(page).toHaveURL(/\/cart$/);
  expect(cartContents(demo).sort()).toEqual(all);
});

test('a shopper who adds wine from another website’s link is asked for their age', async ({ page, demo }) => {
  const wine = demo.state.products.find(({ names }) => names[2].short === 'Chardonnay')!;
  await page.goto(`/?externalCart=${wine.localBarcode},2`);
  await page.getByRole('button', { name: /^Add .*to cart/ }).click();
  await expect.poll(() => cartContents(demo)).toEqual(['Chardonnay 2 units']);
  // The dialog opens the cart after a short pause. Waits longer than that.
  await page.waitForTimeout(1000);
  await page.getByRole('button', { name: 'I am over' }).click();
  await expect(page).toHaveURL(/\/cart$/);
  await expect(page.locator('cart-line')).toHaveText([/Chardonnay/]);
});

test('closing the dialog right after adding a link’s products keeps the shopper on the current screen', async ({
  page,
  demo,
}) => {
  const apples = demo.state.products.find(({ names }) => names[2].short === 'Pink Lady apples')!;
  await page.goto(`/?externalCart=${apples.localBarcode},2`);
  await page.getByRole('button', { name: /^Add .*to cart/ }).evaluate((add: HTMLElement) => {
    add.click();
    document.querySelector<HTMLElement>('qv-dialog [aria-label="Close"]')!.click();
  });
  await expect(page.getByRole('dialog')).toHaveCount(0);
  // Waits longer than the pause after which the dialog would open the cart.
  await page.waitForTimeout(1500);
  await expect(page).toHaveURL(`${demo.url}/`);
});

test('products from a link are added only once, even if the shopper has to tap “Add” twice', async ({
  page,
  demo,
  inApp,
}) => {
  test.skip(inApp, 'The phone has all files of the app');
  const apples = demo.state.products.find(({ names }) => names[2].short === 'Pink Lady apples')!;
  await page.goto(`/?externalCart=${apples.localBarcode},2`);
  const add = page.getByRole('button', { name: /^Add .*to cart/ });
  await add.waitFor();
  await page.route(/\/cart-[^/]*\.js$/, route => route.abort());
  await add.click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await expect(page.getByRole('button', { name: 'Finish & go to cart' })).toBeEnabled();
  await page.unroute(/\/cart-[^/]*\.js$/);
  await add.click();
  await expect(page).toHaveURL(/\/cart$/);
  await expect(page.locator('cart-line')).toHaveText([/Pink Lady apples/]);
  expect(cartContents(demo)).toEqual(['Pink Lady apples 2 Unit']);
});
