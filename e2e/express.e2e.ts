import { expect, holdRequests, collectQueries, shopWithRice, test } from './shop.ts';

const mobileExpressDelivery = JSON.stringify({ isActive: true, deliveryModeToggle: 1 });
test.use({ settings: { mobileExpressDelivery, showPriceWithoutBottleDeposit: true } });

test('choosing express delivery filters the shop for products that can be delivered this way', async ({ page }) => {
  await page.addInitScript(() => (localStorage['zentaroIsAreaChosen'] ||= 'true'));
  await page.goto('/');
  await expect(page.getByText('Next delivery')).toBeVisible();
  await page.evaluate(() => localStorage.setItem('zentaroAreaSupportedExpressDelivery', 'true'));
  await page.getByRole('button', { name: 'Next delivery' }).click();
  const express = page.getByRole('button', { name: 'Express delivery' });
  const filters = () => page.evaluate(() => JSON.parse(localStorage['zentaro-permanentFilters'] ?? '{}')['1']);
  await express.click();
  await expect(express).toHaveAttribute('aria-pressed', 'true');
  expect(await filters()).toEqual([1088]);
  await page.getByRole('button', { name: 'Scheduled delivery or pickup' }).click();
  await expect(express).toHaveAttribute('aria-pressed', 'false');
  expect(await filters()).toEqual([]);
});

test('switching between express and scheduled delivery changes the delivery fee in the cart', async ({
  page,
  demo,
}) => {
  demo.state.sessions.set('token', 501);
  const lines = new Map(
    [1002, 9001].map(id => [`${id}`, { retailerProductId: id, quantity: 1, type: id === 9001 ? 2 : 1 }]),
  );
  demo.state.carts.set(1, { id: 1, lines });
  await page.addInitScript(() => {
    Object.assign(localStorage, { serverCartId: 1, zentaroAreaSupportedExpressDelivery: true });
  });
  // The shopper chooses express delivery before the areas are loaded.
  demo.delay('/areas', 1000);
  await page.goto('/');
  const fee = () => [...lines.values()].find(({ type }) => type === 2)?.retailerProductId;
  await page.getByRole('button', { name: 'Express delivery' }).click();
  await expect.poll(fee).not.toBe(9001);
  await page.getByRole('button', { name: 'Scheduled delivery or pickup' }).click();
  await expect.poll(fee).toBe(9001);
});

for (const [choice, isTakenBack] of [
  ['still express', false],
  ['switched back', true],
] as const) {
  test(`choosing express delivery lists the products that it excludes, unless the shopper has switched back (${choice})`, async ({
    page,
    demo,
  }) => {
    const cola = demo.state.products.find(({ names }) => names[2].short === 'Cola, six cans')!.id;
    demo.state.carts.set(1, { id: 1, lines: new Map([[`${cola}`, { retailerProductId: cola, quantity: 1 }]]) });
    await page.addInitScript(() => {
      Object.assign(localStorage, { serverCartId: 1, zentaroAreaSupportedExpressDelivery: true });
    });
    const readCart = await holdRequests(page, /\/carts\//);
    await page.goto('/');
    const express = page.getByRole('button', { name: 'Express delivery' });
    await express.click();
    if (isTakenBack) await page.getByRole('button', { name: 'Scheduled delivery or pickup' }).click();
    await readCart();
    await page.waitForLoadState('networkidle');
    if (isTakenBack) await expect(express).toHaveAttribute('aria-pressed', 'false');
    const excluded = page.getByRole('dialog').filter({ hasText: 'Cola, six cans' });
    await expect(excluded.getByRole('button', { name: 'includes bottle deposit' })).toHaveCount(isTakenBack ? 0 : 1);
  });
}

test.describe('in a branch that the shopper has opened with a link', () => {
  test.use({ now: new Date(new Date().setUTCHours(8, 0)), area: null });

  test('choosing express delivery doesn’t change the delivery fee of the shopper’s own branch', async ({
    page,
    demo,
  }) => {
    await shopWithRice(page, demo);
    await page.addInitScript(() =>
      Object.assign(localStorage, { zentaroBranchId: 2, zentaroBranchAreaId: 201, zentaroIsAreaChosen: true }),
    );
    await page.goto('/?branchId=1');
    await expect(page.getByRole('button', { name: 'Next delivery' })).toBeVisible();
    const told = collectQueries(page, /delivery-line/);
    const express = page.getByRole('button', { name: 'Express delivery' });
    await express.click();
    await expect(express).toHaveAttribute('aria-pressed', 'true');
    await page.waitForLoadState('networkidle');
    expect(told).toEqual([]);
  });
});

test('if no time for express delivery is left, the shop switches to scheduled delivery', async ({ page, demo }) => {
  const { retailer, takenSlots } = demo.state;
  for (const { id } of retailer.branches.flatMap(({ areas }) => areas)) takenSlots.add(id * 1e6);
  await page.addInitScript(() => {
    const wanted = {
      zentaroIsAreaChosen: 'true',
      zentaroModeToggle: '2',
      'zentaro-permanentFilters': '{"1":[1088]}',
    };
    if (!localStorage['zentaroModeToggle']) Object.assign(localStorage, wanted);
  });
  await page.goto('/');
  await expect(page.getByText('Next delivery')).toBeVisible();
  const stored = () =>
    page.evaluate(() => [localStorage['zentaroModeToggle'], localStorage['zentaro-permanentFilters']]);
  expect(await stored()).toEqual(['1', '{"1":[]}']);
});
