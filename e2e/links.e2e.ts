import type { Page } from '@playwright/test';
import type { DemoOptions } from '../demo/server.ts';
import { heron } from '../demo/shops.ts';
import { expect, clickLink, test } from './shop.ts';

test('a link within the shop opens its screen without reloading the page', async ({ page }) => {
  await page.goto('/');
  await expect(page.locator('#placeholder')).toHaveCount(0);
  await page.evaluate(() => {
    document.title = 'still here';
    document.getElementById('main')!.insertAdjacentHTML('afterbegin', '<a href="/terms-and-conditions?x=1">Terms</a>');
    Object.assign(window, { same: true });
  });
  await page.getByText('Terms', { exact: true }).click();
  await expect(page).toHaveURL(/terms-and-conditions/);
  expect(await page.evaluate(() => 'same' in window)).toBe(true);
  await page.goBack();
  await expect(page).toHaveURL(/\/$/);
});

test.describe('in a shop with long terms', () => {
  test.use({ settings: { agreementText: `${'<p>Terms</p>'.repeat(100)}<h2 id="returns">Returns</h2>` } });

  test('a link on another screen leads to a place in them', async ({ page }) => {
    await page.goto('/specials');
    // Until the sanitiser is loaded, texts have no ids.
    await page.waitForLoadState('networkidle');
    await clickLink(page, '/terms-and-conditions#returns');
    await expect(page.getByRole('heading', { name: 'Returns' })).toBeInViewport();
  });
});

test.describe('in a text that the phone app shows', () => {
  const specials = '<a href="https://greenbasket.example/specials" target="_blank">';
  const aboutUsText = `<a href="?special=5001">Ice cream</a> ${specials}Our offers</a> <form>${specials}Conditions</a></form>
    <a href="/search/100%" target="_blank">Juice</a> <a href="/files/100%.txt" target="_blank">Prices</a>`;
  test.use({ inApp: true, settings: { aboutUsText } });

  for (const [name, url] of [
    ['Ice cream', '/?special=5001'],
    ['Our offers', '/specials'],
    // The URL's encoding is invalid.
    ['Juice', '/search/'],
  ]) {
    test(`a link to the web shop opens ${url} in the app`, async ({ page, demo }) => {
      // Some shells load the app at this URL.
      await page.route('**/index.html', async route =>
        route.fulfill({ response: await route.fetch({ url: demo.url }) }),
      );
      await page.goto(`${demo.url}/index.html#/about`);
      await page.getByRole('link', { name }).click();
      await expect(page).toHaveURL(url);
    });
  }

  test('a link to a file opens the file, even if its name has an invalid encoding', async ({ page }) => {
    await page.goto('/about');
    await page.context().route('https://greenbasket.example/**', route => route.fulfill({ body: '' }));
    const browser = page.waitForEvent('popup');
    await page.getByRole('link', { name: 'Prices' }).click();
    await expect(await browser).toHaveURL('https://greenbasket.example/files/100%.txt');
  });

  test('a link in a form opens in a browser, so that the form stays as it is', async ({ page }) => {
    await page.goto('/about');
    await page.context().route('https://greenbasket.example/**', route => route.fulfill({ body: '' }));
    const browser = page.waitForEvent('popup');
    // The form appears only when the sanitiser is loaded.
    await page.locator('form').getByRole('link', { name: 'Conditions' }).click();
    await expect(await browser).toHaveURL('https://greenbasket.example/specials');
    await expect(page).toHaveURL('/about');
  });
});

test.describe('in a phone app whose page comes from the server', () => {
  test.use({ inApp: false, settings: { aboutUsText: '<a href="/leaflet" target="_blank">Leaflet</a>' } });

  test('a link to another page of the server opens it in a browser', async ({ page }) => {
    await page.addInitScript(() => Object.assign(window, { nativeShell: { platform: 'android', osVersion: '14' } }));
    await page.context().route('**/leaflet', route => route.fulfill({ body: '' }));
    await page.goto('/about');
    const browser = page.waitForEvent('popup');
    await page.getByRole('link', { name: 'Leaflet' }).click();
    await expect(await browser).toHaveURL('/leaflet');
    await expect(page).toHaveURL('/about');
  });
});

for (const inApp of [false, true]) {
  test.describe(inApp ? 'in the phone app' : 'in a browser', () => {
    test.use({ inApp });

    test('after a link to another branch, “back” returns to the branch that the shopper chose', async ({ page }) => {
      const offers = (branch: number) => page.waitForRequest(new RegExp(`branches/${branch}/special`));
      const [own] = [offers(1), await page.goto('/specials')];
      await own;
      const other = offers(2);
      await clickLink(page, '/specials?branchId=2');
      await other;
      await expect(page).toHaveURL('/specials?branchId=2');
      const again = offers(1);
      await page.goBack();
      await again;
      await expect(page).toHaveURL('/specials');
    });
  });
}

const APPROVED = '/user-confirmation/update/48385?userConfirmationToken=approved';
const PASSWORD = '?resetPasswordCode=1&email=a@b.example';

/** The dialogs that may appear before the link's screen, and what the visitor does there. */
const answers = {
  area: async (page: Page) => {
    await page.locator('#area').fill('48104');
    await page.getByRole('button', { name: 'Check' }).click();
    await page.getByRole('button', { name: 'Continue shopping' }).click();
  },
  login: async (page: Page, email: string) => {
    const dialog = page.getByRole('dialog');
    await dialog.locator('[name=email]').fill(email);
    await dialog.locator('[name=password]').fill('basket123');
    await dialog.locator('[name=password]').press('Enter');
  },
  notice: (page: Page) => page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click(),
  reload: async (page: Page) => {
    await page.getByRole('alertdialog').waitFor();
    await page.reload();
  },
  order: (page: Page) => page.getByRole('button', { name: 'Proceed' }).click(),
};

interface Visit {
  at: DemoOptions;
  who?: string;
  /** Whether the device has a stored login that the back end no longer accepts. */
  expired?: boolean;
  asked?: (keyof typeof answers)[];
  address: string;
  leadsTo?: string;
  shows: string;
}

const asking: DemoOptions = {
  ...heron,
  settings: { ...heron.settings, mainLoginPage: undefined },
  // No cookie notice, because the phone app may show it either before or after the area dialog.
  retailer: { ...heron.retailer, isCookieWallEnabled: false },
};
const forMembers: DemoOptions = { retailer: { status: 1 } };
const ownLogin = { externalLoginSettings: { isActive: true, registrationIframeURL: '/own-login' } };
const withNews: DemoOptions = { settings: { onOpenSiteAlertText: 'Open on Sunday' } };
const SIGN_ON = 'loginOrRegister=1&id=504&token=new';
const ORDERS = '/orders-history';

const visits: Record<string, Visit> = {
  'for a visitor who has to choose an area first': {
    at: asking,
    asked: ['area'],
    address: `/${PASSWORD}`,
    leadsTo: `/forgotten-password${PASSWORD.replace('@', '%40')}`,
    shows: 'main [name=password]',
  },
  'for a guest who has to choose an area and log in first': {
    at: asking,
    asked: ['area', 'login'],
    address: ORDERS,
    shows: 'qv-orders-history',
  },
  'for a shopper who pays for a changed order': {
    at: asking,
    who: 'yael',
    asked: ['order', 'login'],
    address: APPROVED,
    leadsTo: APPROVED.replace('?', '/payment?'),
    shows: 'main h2',
  },
  'in a shop for members only': { at: forMembers, asked: ['login'], address: '/specials', shows: 'qv-special-tile' },
  'in a shop for members only, with a link to a product': {
    at: forMembers,
    asked: ['login'],
    address: '/?product=1010',
    shows: 'qv-single-product, [role=dialog] h1, [role=dialog] h2',
  },
  'in a shop for members only, with a link to the login': {
    at: forMembers,
    asked: ['login'],
    address: '/login-or-register?retState=app.ordersHistory',
    leadsTo: ORDERS,
    shows: 'qv-orders-history',
  },
  'in a shop for members only, after a login on the retailer’s own page': {
    at: { retailer: { status: 1, ...ownLogin } },
    address: '/specials',
    shows: 'qv-special-tile',
  },
  'in a shop that opens with an alert': {
    at: withNews,
    asked: ['notice'],
    address: '/recipes/301',
    leadsTo: '/?recipe=301',
    shows: '[role=dialog] h1, [role=dialog] h2',
  },
  'in a shop that opens with an alert, if the page reloads before “OK”': {
    at: withNews,
    asked: ['reload', 'notice', 'login'],
    address: ORDERS,
    shows: 'qv-orders-history',
  },
  'after the login has expired': {
    at: {},
    expired: true,
    asked: ['notice'],
    address: `/${PASSWORD}`,
    leadsTo: `/forgotten-password${PASSWORD.replace('@', '%40')}`,
    shows: 'main [name=password]',
  },
  'after the login has expired, with a link to a product': {
    at: {},
    expired: true,
    asked: ['notice'],
    address: '/?product=1010',
    shows: 'qv-single-product, [role=dialog] h1, [role=dialog] h2',
  },
  'after the login has expired, with a link that tracks an order': {
    at: {},
    expired: true,
    asked: ['notice'],
    address: '/shipment-tracking?orderId=48385',
    shows: 'qv-shipment-tracking li',
  },
  'after a login on the retailer’s own page, with a link to the cart': {
    at: {},
    address: `/?${SIGN_ON}&externalReturn=app.cart`,
    leadsTo: '/cart',
    shows: 'main',
  },
  'after a login on the retailer’s own page, with a link to the shopping lists': {
    at: {},
    address: `/shop-lists?${SIGN_ON}`,
    leadsTo: '/shop-lists',
    shows: 'main h1',
  },
};

for (const [who, { at, asked = [], address, leadsTo = address, shows, ...visitor }] of Object.entries(visits)) {
  test.describe(who, () => {
    test.use({ ...at, area: at === asking ? null : 101 });

    test(`a link opens its screen (URL: ${address})`, async ({ page, demo }) => {
      test.slow();
      demo.state.sessions.set('new', 504);
      const html = `<script>
        onmessage = () => parent.postMessage({ isSuccess: true, data: { foreignId: 504, token: 'new' } }, '*');
        parent.postMessage('ready', '*');
      </script>`;
      await page.route('**/own-login', route => route.fulfill({ contentType: 'text/html', body: html }));
      if (visitor.expired) {
        await page.addInitScript(() => {
          if (parent === window && !sessionStorage['begun'])
            localStorage['userLoginData'] = '{"uid":501,"token":"old"}';
          sessionStorage['begun'] = 'yes';
        });
      }
      let loads = 0;
      page.on('request', each => void (loads += +(each.isNavigationRequest() && each.frame() === page.mainFrame())));
      await page.goto(address);
      for (const question of asked) await answers[question](page, `${visitor.who ?? 'dana'}@greenbasket.example`);
      await expect(page).toHaveURL(leadsTo, { timeout: 30_000 });
      await expect(page.locator(shows).first()).toBeVisible();
      await page.waitForTimeout(1000);
      await expect(page).toHaveURL(leadsTo);
      expect(loads).toBeLessThan(4);
    });
  });
}

test('a club member’s login reloads the page only once, even on a slow connection', async ({ page }) => {
  await page.goto('/?loginOrRegister=1');
  await page.getByRole('dialog').locator('[name=email]').waitFor();
  let loads = 0;
  await page.route('**/*', async route => {
    if (route.request().isNavigationRequest()) {
      loads++;
      await new Promise(resolve => setTimeout(resolve, 5000));
    }
    await route.fallback();
  });
  await answers.login(page, 'maya@greenbasket.example');
  await expect.poll(() => loads).toBe(1);
  await page.waitForTimeout(4000);
  await expect(page.getByRole('dialog')).toHaveCount(0);
  expect(loads).toBe(1);
});
