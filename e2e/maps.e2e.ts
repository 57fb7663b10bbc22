import { fakeShell } from './phone.ts';
import { expect, shopWithRice, test } from './shop.ts';

test.beforeEach(({ page, demo }) => shopWithRice(page, demo));

const notInApp = 'The phone app uses the map of the phone';

const screen = '/cart/checkout/delivery/map?from=app.home';

test('a search, a click or dragging the pin changes the address on the map', async ({ page, context, inApp }) => {
  test.skip(inApp, notInApp);
  await context.grantPermissions(['geolocation']);
  await context.setGeolocation({ latitude: 32.0809, longitude: 34.7739 });
  await page.goto(screen);
  const address = page.locator('.address');
  await expect(address).toHaveText('Dizengoff St 1, Tel Aviv, Israel');

  await page.getByPlaceholder('Find address').fill('herz');
  await expect(page.getByRole('option')).not.toHaveCount(0);
  await page.getByPlaceholder('Find address').fill('herzog 7');
  await expect(page.getByRole('option')).toHaveCount(0);
  await page.getByPlaceholder('Find address').fill('herzl 7');
  await page.getByRole('option', { name: 'Haifa' }).click();
  await expect(address).toHaveText('Herzl St 7, Haifa, Israel');
  await page.locator('.map-pin').click();
  await expect(page.locator('#map p')).toHaveText('Herzl St 7, Haifa, Israel');

  const box = (await page.locator('#map').boundingBox())!;
  await page.mouse.click(box.x + 40, box.y + 60);
  await expect(address).not.toHaveText('Herzl St 7, Haifa, Israel');
  const before = await address.textContent();
  await page.locator('.map-pin').hover();
  await page.mouse.down();
  await page.mouse.move(box.x + 250, box.y + 200, { steps: 5 });
  await page.mouse.up();
  await expect(address).not.toHaveText(before!);
});

test('the map shows the typed city if the shopper doesn’t share their location', async ({ page }) => {
  await page.goto(`${screen}&defaultLocation=Haifa`);
  await expect(page.locator('.address')).toContainText('Haifa');
});

test('if the map can’t be loaded, an error appears, and “Save” is disabled', async ({ page, inApp }) => {
  test.skip(inApp, notInApp);
  await page.route('**/maps/script.js*', route => route.abort());
  await page.goto(screen);
  await expect(page.getByRole('alert')).toHaveText(/couldn't find out where you are/);
  // The map has found no address that could replace the typed one.
  await expect(page.getByRole('button', { name: 'Save' })).toBeDisabled();
});

test('in the phone app, the pin stays in the middle when the shopper moves the map', async ({ page }) => {
  const calls = await fakeShell(page);
  await page.goto(screen);
  const address = page.locator('.address');
  await expect(address).toContainText('Tel Aviv');
  await page.evaluate(() =>
    (window as unknown as { moveCamera(camera: unknown): void }).moveCamera({ target: { lat: 32.1663, lng: 34.8443 } }),
  );
  await expect(address).toHaveText('Sokolov St 5, Herzliya, Israel');
  expect(await calls()).toContain('pin {"lat":32.1663,"lng":34.8443}');
});
