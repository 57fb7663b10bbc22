import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { extname } from 'node:path';
import { type Locator, type Page, expect, test } from '@playwright/test';
import { type } from './shop.ts';

// Runs all tests in one worker, so that the page with the widgets is built only once.
test.describe.configure({ mode: 'default' });
test.beforeAll(() => {
  test.setTimeout(120_000);
  execFileSync('npx', ['ng', 'build', '-c', 'widgets'], { stdio: 'pipe', shell: process.platform === 'win32' });
});

async function openWidgets(page: Page, dir: 'ltr' | 'rtl' = 'ltr', more = ''): Promise<void> {
  page.on('pageerror', error => expect(String(error)).toBe(''));
  await page.route('http://widgets/**', route => {
    const pathname = new URL(route.request().url()).pathname;
    const path = `dist/widgets${extname(pathname) ? pathname : '/index.html'}`;
    // The retailer's pictures aren't part of the build, so they aren't found.
    return route.fulfill(existsSync(path) ? { path } : { status: 404 });
  });
  await page.route('http://maps/script.js*', route => route.fulfill({ path: 'demo/maps/script.js' }));
  await page.goto(`http://widgets/?dir=${dir}${more}`);
}

/** Drags a finger over an element, step by step, and lifts the finger after a pause. */
async function drag(page: Page, on: Locator, x: number, y = 0): Promise<void> {
  await on.scrollIntoViewIfNeeded();
  const box = (await on.boundingBox())!;
  const start = { x: box.x + box.width / 2 - x / 2, y: box.y + box.height / 2 };
  const client = await page.context().newCDPSession(page);
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', at?: number) =>
    client.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: at === undefined ? [] : [{ x: start.x + x * at, y: start.y + y * at }],
    });
  await send('touchStart', 0);
  for (let step = 1; step <= 8; step++) await send('touchMove', step / 8);
  await page.waitForTimeout(300);
  await send('touchEnd');
}

test('if there is no suggestion for an address, a button offers to find it on the map', async ({ page }) => {
  await openWidgets(page);
  const field = page.getByRole('combobox', { name: 'Address' });
  const map = page.getByRole('button', { name: "Didn't find your address?" });
  await field.focus();
  await expect(map).toBeHidden();
  await field.fill('Nowhere');
  await map.click();
  await expect(page.locator('#autocomplete output')).toContainText('map');
  await expect(field).toHaveValue('Nowhere');
});

test('a suggested city can be chosen with the arrow keys or a tap', async ({ page }) => {
  await openWidgets(page);
  const field = page.getByRole('combobox', { name: 'City' });
  const list = page.getByRole('listbox', { name: 'Cities' });
  const output = page.locator('#autocomplete output');

  await field.pressSequentially('tel');
  await expect(list.getByRole('option')).toHaveText(['Tel Aviv', 'Tel Mond']);
  await expect(list.locator('.qv-search-highlight').first()).toHaveText('Tel');
  await expect(output).toContainText('qvAutoCompleteRequireMatch');

  await field.press('ArrowUp');
  await expect(list.getByRole('option', { name: 'Tel Mond' })).toHaveAttribute('aria-selected', 'true');
  await field.press('ArrowDown');
  await expect(list.locator('[aria-selected=true]')).toHaveCount(0);
  await field.press('Enter');
  await expect(output).toContainText('typed');
  await expect(list).toBeHidden();
  await expect(field).toHaveValue('tel');

  // The suggestion still belongs to the text before the last letter, so Enter mustn't choose it, even if it comes
  // before the next frame.
  for (const isHighlighted of [false, true]) {
    await field.fill('(');
    await expect(list.getByRole('option')).toHaveText(['A.B (C)']);
    if (isHighlighted) await field.press('ArrowDown');
    await field.evaluate((input: HTMLInputElement) => {
      input.value = '(x';
      input.dispatchEvent(new Event('input', { bubbles: true }));
      input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
    });
    await expect(output).toContainText(isHighlighted ? 'typed, typed, typed' : 'typed, typed');
    await expect(field).toHaveValue('(x');
  }

  await field.fill('(');
  await expect(list.getByRole('option')).toHaveText(['A.B (C)']);
  await field.press('Enter');
  await expect(field).toHaveValue('A.B (C)');
  await expect(output).toContainText('typed, typed, typed, 0: A.B (C)');
  await expect(output).not.toContainText('qvAuto');
  await expect(field).toBeFocused();

  // Escape closes the list and keeps the typed text. An arrow key opens the list again.
  for (const [text, outcome] of [
    ['aif', /, typed \{\s+"qvAuto/],
    ['Haifa', /, typed, typed null/],
  ] as const) {
    await field.fill(text);
    await expect(list.getByRole('option')).toHaveText(['Haifa']);
    await field.press('Escape');
    await expect(list).toBeHidden();
    await field.press('ArrowDown');
    await expect(list.locator('[aria-selected=true]')).toHaveText('Haifa');
    await field.press('Escape');
    await field.press('Enter');
    await expect(output).toContainText(outcome);
    await expect(field).toHaveValue(text);
  }

  await field.fill('t');
  await list.getByRole('option', { name: 'Tiberias' }).tap();
  await expect(field).toHaveValue('Tiberias');
  await expect(list).toBeHidden();
});

for (const [dir, side] of [
  ['ltr', -1],
  ['rtl', 1],
] as const) {
  test(`a delivery day can be chosen by a tap or a swipe (text direction: ${dir})`, async ({ page }) => {
    await openWidgets(page, dir);
    const picker = page.locator('slot-picker');
    const row = picker.locator('.days');
    const slots = picker.locator('.slot');
    const chosen = page.locator('#days output');
    // The first free slot is selected: the first day has no slots, and the first slot of the second day is disabled.
    await expect(chosen).toHaveText('2026-03-02T10:00Z');
    await slots.nth(2).tap();
    await slots.first().tap();
    await expect(chosen).toHaveText('2026-03-02T12:00Z');

    const middle = async (of: Locator) => {
      const box = (await of.boundingBox())!;
      return box.x + box.width / 2;
    };
    const isInMiddle = async (text: string) =>
      Math.abs((await middle(row.getByRole('button', { name: text }))) - (await middle(row))) < 3;
    // The second day is too close to the start of the row to be scrolled to the middle.
    expect(await isInMiddle('02/03')).toBe(false);
    await row.getByText('05/03').tap();
    await expect(chosen).toHaveText('2026-03-05T10:00Z');
    await expect.poll(() => isInMiddle('05/03')).toBe(true);

    const width = (await row.boundingBox())!.width;
    await drag(page, row, side * 0.19 * width);
    await expect(chosen).toHaveText('2026-03-06T10:00Z');
    await expect.poll(() => isInMiddle('06/03')).toBe(true);
    await drag(page, row, 0, -100);
    await expect(chosen).toHaveText('2026-03-06T10:00Z');

    await expect(page.locator('#rows output')).not.toContainText('last');
    await drag(page, row, side * 0.8 * width);
    await expect(page.locator('#rows output')).toContainText('last');
  });
}

test('express delivery has its own button, and doesn’t appear among the other slots', async ({ page }) => {
  await openWidgets(page, 'rtl', '&express');
  const chosen = page.locator('#days output');
  await page.getByRole('button', { name: 'Express' }).tap();
  await expect(chosen).toHaveText('2026-03-03T10:00Z');
  await page.locator('slot-picker').getByText('03/03').tap();
  await expect(chosen).toHaveText('2026-03-03T12:00Z');
  await expect(page.locator('slot-picker .slot')).toHaveText([/08:00/, /12:00/]);
});

test('a typed quantity above the maximum is corrected when the shopper leaves the field', async ({ page }) => {
  await openWidgets(page);
  const numbers = page.locator('#numbers');
  const box = numbers.getByRole('textbox', { name: 'quantity' });
  const counter = numbers.locator('.counter');
  await numbers.getByText('+').tap();
  await numbers.getByText('+').tap();
  await expect(box).toHaveValue('5');
  await expect(counter).toHaveText('5');

  await type(box, '-7e1');
  await expect(box).toHaveValue('71');
  // The page with the widgets limits the quantity to 50.
  await expect(counter).toHaveText('50');
  await box.press('Enter');
  await expect(box).not.toBeFocused();
  await expect(box).toHaveValue('50');
  await type(box, '4');
  await expect(counter).toHaveText('4');
  await box.press('Backspace');
  await expect(counter).toHaveText('4');
  await box.press('Tab');
  await expect(box).toHaveValue('50');
  await expect(counter).toHaveText('50');
});

test('a code can be typed or pasted into boxes for one digit each', async ({ page }) => {
  await openWidgets(page, 'rtl');
  const boxes = page.locator('#code input');
  const code = page.locator('#code output');
  const focused = () => boxes.evaluateAll(all => all.findIndex(each => each === document.activeElement));

  await boxes.nth(5).focus();
  expect(await focused()).toBe(1);
  await page.keyboard.type('345');
  await expect(code).toHaveText('12345');
  expect(await focused()).toBe(4);
  await boxes.nth(1).focus();
  await page.keyboard.press('End');
  await page.keyboard.press('Backspace');
  await expect(code).toHaveText('1345');
  await page.keyboard.press('Backspace');
  await expect(code).toHaveText('345');

  await boxes.first().fill('98765432');
  await expect(code).toHaveText('987654');
  expect(await focused()).toBe(5);
  await page.getByRole('button', { name: 'Fill in' }).tap();
  await expect(boxes.nth(3)).toHaveValue('6');
  await expect(boxes.nth(3)).toBeFocused();
  await expect(boxes.nth(4)).toHaveValue('');
});

test('a password is visible only while the shopper holds the button with the eye', async ({ page }) => {
  await openWidgets(page);
  const password = page.locator('input[name=password]');
  const valid = page.locator('#passwords output');
  const eye = page.getByRole('button', { name: 'show password' });
  await expect(valid).toHaveText('true');
  await eye.dispatchEvent('pointerdown');
  await expect(password).toHaveAttribute('type', 'text');
  await page.dispatchEvent('body', 'pointerup');
  await expect(password).toHaveAttribute('type', 'password');
  await expect(page.locator('input[type=text]')).toHaveCount(0);
  await password.fill('other');
  await expect(valid).toHaveText('false');
  await password.fill('');
  await page.locator('input[name=again]').fill('');
  await expect(valid).toHaveText('false');
  await expect(eye).toHaveCount(0);
});

test('a swipe over a row of a list uncovers the button “Delete”', async ({ page }) => {
  await openWidgets(page);
  const row = page.getByText('Milk, 1 litre');
  const remove = page.getByRole('button', { name: 'Delete' });
  await drag(page, row, 100);
  await drag(page, row, -100);
  await remove.tap();
  await expect(page.locator('#rows output')).toHaveText('removed');

  await page.getByText('G', { exact: true }).tap();
  const bubble = page.getByText('Gluten free <b>');
  await expect(bubble).toBeInViewport({ ratio: 1 });
  await bubble.tap();
  await expect(bubble).toHaveCount(0);

  await page.locator('#before').focus();
  for (const [key, name] of [
    ['Tab', 'One'],
    ['Tab', 'Two'],
    ['Tab', 'After'],
    ['Shift+Tab', 'Two'],
    ['Shift+Tab', 'One'],
    ['Shift+Tab', 'Before'],
  ]) {
    await page.keyboard.press(key);
    await expect(page.locator(':focus')).toHaveText(name);
  }
});

test('long lists only draw the rows near the visible part', async ({ page }) => {
  await openWidgets(page);
  const rows = page.locator('#repeat .line');
  await expect(rows.first()).toHaveText('Product 1');
  const list = page.locator('cdk-virtual-scroll-viewport');
  // 1000 rows of 80 pixels, which include padding and margins.
  await expect.poll(() => list.evaluate(each => each.scrollHeight)).toBe(80_000);
  await list.scrollIntoViewIfNeeded();
  await list.evaluate(each => each.scrollTo(0, 40_000));
  await expect(page.getByText('Product 501', { exact: true })).toBeInViewport();
  expect(await rows.count()).toBeLessThan(12);

  const products = page.locator('#list');
  const tiles = products.locator('.tile');
  await products.scrollIntoViewIfNeeded();
  const height = await products.evaluate(each => each.scrollHeight);
  await products.evaluate(each => each.scrollTo(0, 15_000));
  await expect(products.getByText('Product 281 ')).toBeInViewport();
  await expect.poll(() => tiles.count()).toBeLessThan(60);
  expect(await products.evaluate(each => each.scrollHeight)).toBe(height);
});

test('a barcode is drawn from its number', async ({ page }) => {
  await openWidgets(page);
  const barcode = page.getByAltText('7290000066318');
  await expect(barcode).toHaveJSProperty('complete', true);
  await expect(barcode).toHaveJSProperty('height', 101);

  const video = page.locator('#video');
  await expect(video.getByAltText('Video')).toHaveAttribute('src', /^data:/);
  await expect(video.locator('output')).toHaveText('0');
  await page.setViewportSize({ width: 390, height: 400 });
  await page.locator('#sticky').scrollIntoViewIfNeeded();
  await expect(video.locator('output')).not.toHaveText('0');
});

test('a button below a long text is visible even before the shopper scrolls down to it', async ({ page }) => {
  await openWidgets(page);
  const product = page.locator('#sticky .product');
  const button = product.getByRole('button');
  await product.scrollIntoViewIfNeeded();
  await expect(product).toHaveClass(/sticky-actions/);
  await expect(button).toBeInViewport();
  await page.locator('#sticky').evaluate(each => each.scrollTo(0, 1000));
  await expect(product).not.toHaveClass(/sticky-actions/);
});

test('in the map editor, an area can be added by the name of a city, or drawn by hand', async ({ page }) => {
  const ring = [
    [34.98, 31.99],
    [35.02, 31.99],
    [35.02, 32.01],
    [34.98, 32.01],
  ];
  const places = [
    { display_name: 'A point', geojson: { type: 'Point', coordinates: [35, 32] } },
    { display_name: 'Old Town', geojson: { type: 'Polygon', coordinates: [ring] } },
  ];
  await page.route('http://maps/outlines*', route =>
    route.fulfill({
      json: route.request().url().includes('city=Old') ? places : [],
      headers: { 'access-control-allow-origin': '*' },
    }),
  );
  await openWidgets(page);
  const maps = page.locator('#maps');
  const count = maps.locator('output');
  const find = async (city: string) => {
    await maps.getByPlaceholder('Enter city name').fill(city);
    await maps.getByRole('button', { name: 'Add polygon' }).click();
  };
  await find('Atlantis');
  await expect(maps.getByRole('status').first()).toHaveText('Polygon not found');
  await find('Old');
  await expect(maps.getByRole('status').first()).toHaveText('Old Town added to map');
  await find('Old');
  await expect(maps.getByRole('status').first()).toHaveText('Polygon already added');
  await expect(count).toHaveText('1');

  await maps.scrollIntoViewIfNeeded();
  const box = (await maps.locator('qv-google-maps').boundingBox())!;
  await maps.getByRole('button', { name: 'Draw polygon' }).click();
  for (const [x, y] of [
    [230, 180],
    [290, 180],
    [230, 270],
  ]) {
    await page.mouse.click(box.x + x, box.y + y);
  }
  await maps.getByRole('button', { name: 'Draw polygon' }).click();
  await expect(count).toHaveText('2');
  await maps.locator('path').last().click();
  await maps.getByRole('button', { name: 'Delete' }).click();
  await expect(count).toHaveText('1');
});
