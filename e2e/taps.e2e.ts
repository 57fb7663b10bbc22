import { expect, clickLink, logIn, shopWithRice, test } from './shop.ts';

test('a double tap on “Close” doesn’t also tap what was behind the dialog', async ({ page }) => {
  await page.goto('/');
  await clickLink(page, '/specials?externalCart=1001,12');
  const close = page.getByRole('dialog').getByLabel('Close');
  await expect(close).toBeVisible();
  const pressed = await close.evaluate(button => {
    const main = document.getElementById('main')!;
    const taps: string[] = [];
    const tap = (element: Element, detail: number) =>
      element.dispatchEvent(
        new PointerEvent('click', { detail, pointerType: 'mouse', bubbles: true, cancelable: true }),
      );
    main.addEventListener('click', ({ detail }) => taps.push(`tap ${detail}`));
    tap(button, 1);
    // This dialog belongs to the URL, so it closes only after a step back in the history.
    return new Promise<string[]>(resolve => {
      const wait = setInterval(() => {
        if (!document.querySelector('.dialog-leaving')) return;
        clearInterval(wait);
        for (const detail of [2, 1, 2]) tap(main, detail);
        resolve(taps);
      }, 1);
    });
  });
  expect(pressed).toEqual(['tap 1', 'tap 2']);
});

test('a double tap opens a section of the account, and doesn’t close it again', async ({ page, demo }) => {
  await logIn(page, demo);
  await page.goto('/account');
  const address = page.getByRole('button', { name: 'Address' });
  await address.dblclick();
  await expect(address).toHaveAttribute('aria-expanded', 'true');
  await address.click();
  await expect(address).toHaveAttribute('aria-expanded', 'false');
});

test('holding Enter on “Delete” asks whether to delete the card, and doesn’t confirm it', async ({ page, demo }) => {
  demo.state.shoppers.find(({ id }) => id === 501)!.creditCards = [{ id: 1, lastFourDigits: '4242' }];
  await logIn(page, demo);
  await page.goto('/account');
  await page.getByRole('button', { name: 'Payment' }).click();
  await page.getByRole('button', { name: 'Delete 4242' }).focus();
  await page.keyboard.down('Enter');
  const confirm = page.getByRole('button', { name: 'Delete', exact: true });
  await expect(confirm).toBeFocused();
  await page.keyboard.down('Enter');
  await page.keyboard.up('Enter');
  await page.waitForTimeout(500);
  await expect(confirm).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(page.getByText('4242')).toHaveCount(0);
});

test('a guest who taps “My lists” and at once “Specials” isn’t asked to log in', async ({ page }) => {
  await page.goto('/about');
  const footer = page.locator('#footer');
  await footer.getByRole('link', { name: 'Specials' }).waitFor();
  await page.waitForLoadState('networkidle');
  for (const name of ['My lists', 'Specials']) await footer.getByRole('link', { name }).click();
  await expect(page).toHaveURL('/specials');
  await page.waitForTimeout(1000);
  await expect(page).toHaveURL('/specials');
});

test('a new screen gets the keyboard focus, unless the shopper has already tapped a field', async ({ page }) => {
  await page.goto('/');
  await page.locator('#footer').getByRole('link', { name: 'Specials' }).click();
  await expect(page).toHaveTitle(/^Specials/);
  await expect(page.locator('#main')).toBeFocused();
  await clickLink(page, '/about');
  const search = page.locator('#search input');
  await search.focus();
  await page.waitForTimeout(700);
  await expect(search).toBeFocused();
});

test('the banners on the home screen change by themselves, and with a tap on a dot', async ({ page }) => {
  await page.clock.install();
  await page.goto('/');
  const dot = (number: number) => page.getByRole('button', { name: `Image ${number} of 3` });
  const expectShown = async (number: number) => {
    await expect(dot(number)).toHaveAttribute('aria-current', 'true');
    await expect(page.locator('qv-home-banner-carousel home-banner').nth(number - 1)).toBeInViewport({ ratio: 0.95 });
  };
  await dot(3).click();
  await expectShown(3);
  // The banners don't change while the mouse is over them, or one of their dots has the focus.
  await page.clock.fastForward(10_000);
  await expectShown(3);
  await dot(3).blur();
  await page.mouse.move(0, 0);
  await page.clock.fastForward(10_000);
  await expectShown(1);
  // Banners that are scrolled out of sight don't change either.
  const scrollTo = (top: number) => page.locator('#main').evaluate((main, top) => main.scrollTo(0, top), top);
  await scrollTo(1500);
  await page.clock.fastForward(10_000);
  await scrollTo(0);
  await page.clock.fastForward(10_000);
  await expectShown(2);
});

test('a banner stays visible when the shopper changes from English to Hebrew', async ({ page }) => {
  await page.goto('/');
  const banners = page.locator('qv-home-banner-carousel home-banner');
  // Any banner will do, because they also change by themselves.
  const shown = () =>
    banners.evaluateAll(all => all.filter(each => Math.abs(each.getBoundingClientRect().left) < 40).length);
  await page.getByRole('button', { name: 'Image 2 of 3' }).click();
  await expect.poll(shown).toBe(1);
  await page.getByRole('button', { name: 'Side menu' }).click();
  await page.getByText('Change language').click();
  await page.getByLabel('עברית').click();
  await expect(page.locator('html[dir=rtl]')).toBeVisible();
  await expect.poll(shown).toBe(1);
});

test('links don’t move while the rest of the screen is loading', async ({ page, demo }) => {
  demo.delay('/configuration', 2000);
  await logIn(page, demo);
  for (const [address, place, name] of [
    ['/recent-purchases', 'main nav', 'My shopping lists'],
    ['/', 'dialog', 'My shopping lists'],
    ['/shop-lists', 'main', 'Every week'],
    ['/orders-history', 'main', 'Order details'],
  ]) {
    await page.goto(address);
    if (place === 'dialog') await page.getByRole('button', { name: 'Side menu' }).click();
    const link = page.locator(place).getByRole('link', { name }).first();
    await link.waitFor();
    const before = await link.boundingBox();
    await page.waitForLoadState('networkidle');
    expect(await link.boundingBox()).toEqual(before);
    if (name === 'My shopping lists')
      await expect(page.locator(place).getByRole('link', { name: 'Products I usually purchase' })).toBeVisible();
  }
});

test('even on a slow phone, Enter submits all of the typed text', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  await page.goto('/cart');
  const code = page.getByRole('textbox', { name: 'Add coupon' });
  await code.focus();
  await code.evaluate((field: HTMLInputElement) => {
    const type = () => {
      field.value = 'NOPE';
      field.dispatchEvent(new Event('input', { bubbles: true }));
      for (const end = performance.now() + 1500; performance.now() < end;);
    };
    setTimeout(type, 200);
  });
  await page.waitForTimeout(600);
  await page.keyboard.press('Enter');
  await expect(page.getByRole('alertdialog')).toContainText('Invalid coupon code');
});

test('a tapped button looks busy until its dialog opens', async ({ page, demo }) => {
  demo.delay('/home-page-components', 6000);
  demo.delay('/permanent-view-filters/groups', 3000);
  await page.goto('/');
  const press = page.getByRole('button', { name: 'How do you eat?' });
  await press.click();
  await expect(press).toHaveClass(/awaited/);
  await expect(page.locator('loader')).toBeVisible();
  await expect(page.locator('#main .skeleton').first()).toBeVisible();
  await expect(page.getByRole('dialog')).toBeVisible();
  await expect(page.locator('loader')).toBeHidden();
});
