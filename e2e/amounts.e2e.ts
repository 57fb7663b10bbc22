import type { Locator, Page } from '@playwright/test';
import { cartContents, expect, logIn, liveAlert, test, type } from './shop.ts';

const SLOWLY = 400;
const GOUDA = 'Goat’s Gouda from the counter';

const tile = (page: Page, name: string) =>
  page.locator('qv-product-tile').filter({ has: page.getByText(name, { exact: true }) });
const box = (place: Locator) => place.locator('qv-line-quantity').getByRole('textbox');

test('the quantity field doesn’t change a weight while the shopper is still typing it', async ({ page, demo }) => {
  await page.goto('/search/gouda');
  const gouda = tile(page, GOUDA);
  await gouda.getByRole('button', { name: 'Add' }).click();
  const amount = box(gouda);
  await expect(amount).toHaveValue('100');
  await type(amount, '1200', SLOWLY);
  await amount.press('Enter');
  await expect(amount).toHaveValue('1.2');
  // The Tab key and a screen reader continue from here.
  await expect(gouda.locator(':focus')).toHaveCount(1);
  for (const text of ['0.5', '0,7']) {
    await type(amount, text, SLOWLY);
    await expect(amount).toHaveValue(text);
  }
  await amount.press('Enter');
  // If the shopper only deletes the number, the old quantity returns.
  await amount.click();
  for (let keys = 3; keys; keys--) await amount.press('Backspace', { delay: SLOWLY });
  await amount.press('Tab');
  await expect(amount).toHaveValue('700');
  await expect.poll(() => cartContents(demo)).toEqual([`${GOUDA} 0.7 units`]);
});

test('typing 1.5 as the quantity of a product sold by the piece shows an alert', async ({ page, demo }) => {
  await page.goto('/search/rice');
  const rice = tile(page, 'Basmati rice');
  await rice.getByRole('button', { name: 'Add' }).click();
  await type(box(rice), '12', SLOWLY);
  await box(rice).press('Enter');
  await type(box(rice), '1.5', SLOWLY);
  await box(rice).press('Enter');
  const told = page.getByRole('alertdialog');
  await expect(told).toContainText('Please enter a whole number');
  await told.getByRole('button').click();
  await expect(box(rice)).toHaveValue('12');
  await expect.poll(() => cartContents(demo)).toEqual(['Basmati rice 12 units']);
});

test('a product stays on the shopping list while the shopper deletes and retypes its quantity', async ({
  page,
  demo,
}) => {
  await logIn(page, demo);
  await page.goto('/shop-lists/1');
  const milk = page.locator('list-item', { hasText: 'Fresh milk 3%' });
  const { items } = demo.state.shopLists[0];
  const before = items.length;
  await box(milk).click();
  await page.keyboard.press('Backspace');
  await page.waitForTimeout(1000);
  await page.keyboard.type('4', { delay: SLOWLY });
  await expect.poll(() => items.map(({ quantity }) => quantity)).toContain(4);
  expect(items).toHaveLength(before);
});

test.describe('on the cart screen', () => {
  const line = (page: Page, name: string) => page.locator('cart-line').filter({ hasText: name });

  test.beforeEach(async ({ page, demo }) => {
    await logIn(page, demo);
    const lines = ['Basmati rice', 'Jasmine rice', 'Penne rigate'].map(name => {
      const { id } = demo.state.products.find(({ names }) => names[2].short === name)!;
      return { retailerProductId: id, quantity: 3, type: 1 };
    });
    const url = `${demo.url}/v2/retailers/1/branches/1/carts?appId=3`;
    await page.request.post(url, { data: { lines }, headers: { authorization: 'Bearer token' } });
    await page.goto('/cart');
    await expect(line(page, 'Penne rigate')).toBeVisible();
  });

  test('quick taps on “–” don’t remove the next product when it moves up under the finger', async ({ page, demo }) => {
    const { x, y } = (await line(page, 'Basmati rice').locator('.action-decrease').boundingBox())!;
    const tap = (times: number) =>
      page.evaluate(
        async ([x, y, times]) => {
          const at = { detail: 1, pointerType: 'touch', clientX: x, clientY: y, bubbles: true, cancelable: true };
          const begin = performance.now();
          for (let tap = 0; tap < times; tap++) {
            const click = new PointerEvent('click', at);
            // Like a real tap, the click has the time of the touch, even if the page is too busy to handle it at once.
            Object.defineProperty(click, 'timeStamp', { value: begin + 260 * tap });
            document.elementFromPoint(x, y)!.dispatchEvent(click);
            await new Promise(resolve => setTimeout(resolve, 260));
          }
        },
        [x + 20, y + 20, times],
      );
    await tap(8);
    await expect(line(page, 'Basmati rice')).toContainText('Removed');
    await page.waitForTimeout(600);
    await tap(6);
    await expect(line(page, 'Basmati rice')).toHaveCount(0);
    await expect.poll(() => cartContents(demo)).toEqual(['Jasmine rice 3 units', 'Penne rigate 3 units']);
  });

  test('a screen reader announces each changed quantity', async ({ page }) => {
    const rice = line(page, 'Basmati rice');
    await rice.getByRole('button', { name: 'Increase the amount Basmati rice' }).press('Enter');
    await expect(liveAlert(page)).toHaveText('Basmati rice quantity 4');
    await type(box(rice), '1');
    await box(rice).press('Tab');
    await expect(liveAlert(page)).toHaveText('Basmati rice quantity 1');
    const less = rice.getByRole('button', { name: 'Reduce the amount' });
    await less.press('Enter');
    await expect(liveAlert(page)).toHaveText('Basmati rice Removed');
    await expect(less).toBeFocused();
    await less.press('Enter');
    await expect(line(page, 'Jasmine rice').getByRole('button').first()).toBeFocused();
  });

  test('if the shopper types more than is in stock, the cart keeps the old quantity', async ({ page, demo }) => {
    const [rice, checkout] = [line(page, 'Basmati rice'), page.getByRole('button', { name: /^Checkout/ })];
    const total = await checkout.innerText();
    // Waits until no request is due. A request between two keys would save only a part of the typed number.
    await page.waitForLoadState('networkidle');
    await type(box(rice), '600');
    // Delays the responses, so that the shopper closes the message before the app knows how many are in the cart.
    const [path] = [...demo.state.carts.keys()].map(id => `/carts/${id}`);
    demo.delay(path, 3000);
    await checkout.click();
    // This message opens instead of the checkout.
    await expect(page.getByRole('dialog')).toContainText('no more than 500');
    await page.getByRole('dialog').getByRole('button').last().click();
    await expect(checkout).toHaveAttribute('aria-busy', 'true');
    await expect(checkout).toHaveAttribute('aria-busy', 'false');
    demo.delay(path, 0);
    await expect(rice).toContainText('We have no more than 500 of it 3 in cart');
    await expect(box(rice)).toHaveValue('600');
    await expect(checkout).toHaveText(total, { useInnerText: true });
    await rice.getByRole('button', { name: /^Reduce/ }).click();
    await expect.poll(() => cartContents(demo)).toContain('Basmati rice 2 units');
    await type(box(rice), '4');
    await expect(rice).not.toContainText('in cart');
    await expect.poll(() => cartContents(demo)).toContain('Basmati rice 4 units');
  });

  for (const [width, height] of [
    [320, 256],
    [844, 200],
  ]) {
    test(`the phone’s keyboard doesn’t hide the quantity field if it leaves ${width} × ${height} pixels free`, async ({
      page,
    }) => {
      const amount = box(line(page, 'Jasmine rice'));
      await amount.click();
      // The phone's keyboard takes the rest of the screen.
      await page.setViewportSize({ width, height });
      await amount.scrollIntoViewIfNeeded();
      const isSeen = await amount.evaluate(field => {
        const { left, top, width, height } = field.getBoundingClientRect();
        return field.contains(document.elementFromPoint(left + width / 2, top + height / 2));
      });
      expect(isSeen).toBe(true);
    });
  }
});
