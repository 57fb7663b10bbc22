import { freeSlots } from '../demo/areas.ts';
import { expect, test } from './shop.ts';

// It is Friday, 19:00 in the shop's time zone. The next delivery is on Sunday.
test.use({
  now: new Date('2026-03-06T17:00:00Z'),
  settings: { noDeliveriesTodayText: '<p>No more deliveries today</p>' },
});

test('a tap on the next delivery slot on the home screen lists more slots', async ({ page }) => {
  await page.goto('/');
  const notice = page.getByRole('alertdialog');
  await expect(notice).toContainText('No more deliveries today');
  await notice.getByRole('button').click();

  const strip = page.locator('next-delivery');
  const head = strip.getByRole('button', { name: 'Next delivery: Sun 08/03 08:00 - 10:00' });
  await head.click();
  await expect(strip.locator('dt').first()).toContainText('Sun');
  await strip.getByRole('button', { name: 'Pickup times' }).click();
  await expect(strip.locator('h3').first()).toHaveText('Dizengoff store, service desk');
  await page.keyboard.press('Escape');
  await expect(head).toHaveAttribute('aria-expanded', 'false');
  await expect(head).toBeFocused();
  await head.press('Enter');
  await expect(head).toHaveAttribute('aria-expanded', 'true');
  await page.getByRole('heading', { level: 1 }).click({ force: true });
  await expect(head).toHaveAttribute('aria-expanded', 'false');
});

test('if no delivery slot is free in the next few days, the home screen says so', async ({ page, demo: { state } }) => {
  for (const area of state.retailer.branches.flatMap(({ areas }) => areas))
    for (const { id } of freeSlots(state, area)) state.takenSlots.add(id);
  await page.goto('/');
  await expect(page.locator('next-delivery')).toContainText('No deliveries available in the next few days');
});

test('a link on the home screen can be tapped while the list of delivery slots is open', async ({ page }) => {
  await page.goto('/');
  await page.getByRole('alertdialog').getByRole('button').click();
  const panel = page.locator('next-delivery .more');
  await page.locator('next-delivery .head').click();
  await panel.locator('dd').first().click();
  await expect(panel).toBeVisible();
  await page.locator('home-block').getByRole('link', { name: 'Dairy & Eggs' }).tap();
  await expect(page).toHaveURL(/\/categories\/\d+/);
});

test('the mouse wheel scrolls the home screen when the list of delivery slots is at its end', async ({ page }) => {
  await page.goto('/');
  await page.getByRole('alertdialog').getByRole('button').click();
  await page.locator('next-delivery .head').click();
  const panel = page.locator('next-delivery .more');
  await panel.evaluate(element => element.scrollTo(0, element.scrollHeight));
  await panel.hover();
  await page.mouse.wheel(0, 200);
  await expect.poll(() => page.locator('#main').evaluate(main => main.scrollTop)).toBeGreaterThan(0);
});

test('the delivery slots are loaded again if the app stays open past midnight', async ({ page }) => {
  // 23:59 in the shop's time zone.
  await page.clock.install({ time: new Date('2026-03-06T21:59:00Z') });
  await page.goto('/');
  await page.getByRole('alertdialog').getByRole('button').click();
  await expect(page.locator('next-delivery .head')).toBeVisible();
  await page.waitForLoadState('networkidle');
  const asked = page.waitForRequest(/\/areas\?/);
  await page.clock.fastForward('01:01');
  await asked;
});
