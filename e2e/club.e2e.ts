import type { Page } from '@playwright/test';
import { clubWithCard, withClubs } from '../demo/data/clubs.ts';
import { driver } from '../demo/data/loyalty.ts';
import type { Demo } from '../demo/server.ts';
import {
  expect,
  clickLink,
  holdRequests,
  logIn,
  nextButton,
  tapCheckout,
  shopWithRice,
  chooseMorningSlot,
  test,
  type,
} from './shop.ts';

const main = (page: Page) => page.locator('#main');
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const dana = ({ state }: Demo) => state.shoppers.find(({ id }) => id === 501)!;

test.describe('in a shop with several loyalty clubs', () => {
  test.use({ retailer: withClubs('withOrder', 'atOnce', 'byCard') });

  test('a club that loads slowly doesn’t take the focus from the search field', async ({ page, demo }) => {
    await shopWithRice(page, demo);
    await page.goto('/loyalty-club');
    const release = await holdRequests(page, /loyalty\/fields/);
    await main(page).getByRole('button', { name: 'Teachers’ Club' }).click();
    const search = page.locator('#search input');
    await search.focus();
    await release();
    await expect(page.getByLabel('Member number')).toBeVisible();
    await expect(search).toBeFocused();
  });

  test('a shopper can add their club card to the account, even after typing a wrong number', async ({ page, demo }) => {
    await shopWithRice(page, demo);
    await page.goto('/');
    await clickLink(page, '/loyalty-club');
    const teachers = main(page).getByRole('button', { name: 'Teachers’ Club' });
    await teachers.click();
    await expect(page.getByRole('heading', { name: 'Teachers’ Club' })).toBeFocused();
    await type(page.getByLabel('Member number'), '123');
    await page.goBack();
    await expect(page.getByText('Not a club member yet')).toBeVisible();
    await expect(main(page)).toBeFocused();
    await expect(page).toHaveURL('/loyalty-club');
    await page.reload();
    await teachers.click();
    await expect(page.getByLabel('Member number')).toBeVisible();
    await page.reload();

    const number = page.getByLabel('Member number');
    await type(number, '123');
    await button(page, 'Continue').click();
    const robot = page.getByLabel('I’m not a robot');
    await robot.check();
    await button(page, 'Continue').click();
    await expect(page.getByRole('alertdialog')).toContainText('Invalid loyalty login details');
    await button(page, 'OK').click();
    await expect(number).toHaveValue('123');
    await expect(robot).not.toBeChecked();
    await type(number, '55500077712');
    await robot.check();
    await button(page, 'Continue').click();
    // The app reloads for the new card, but only after the shopper has closed this message.
    await expect(page.getByRole('alertdialog')).toContainText('You can now enjoy the club specials');
    const reloaded = page.waitForEvent('load');
    await button(page, 'Back to loyalty clubs').click();
    await reloaded;
    await expect(main(page).getByRole('listitem').filter({ hasText: '55500077712' })).toBeVisible();
    expect(dana(demo).loyaltyClubs).toMatchObject([{ loyaltyClubDriverId: 11 }]);
    await page.goBack();
    await expect(page).toHaveURL(`${demo.url}/`);
  });

  test('“back” from a club’s screen returns to the list of clubs', async ({ page, demo }) => {
    await logIn(page, demo);
    await page.goto('/loyalty-club');
    const number = page.getByLabel('Member number');
    const choose = () => main(page).getByRole('button', { name: 'Teachers’ Club' }).click();
    const arrow = page.getByRole('banner').getByRole('button', { name: 'Back' });
    for (const back of [() => page.goBack(), () => arrow.click(), () => page.reload().then(() => arrow.click())]) {
      await choose();
      await expect(number).toBeVisible();
      await back();
      await expect(number).toBeHidden();
      await expect(page).toHaveURL('/loyalty-club');
    }
    await expect.poll(() => page.evaluate(() => history.state.position)).toBe(0);
  });

  test('if the account can’t be loaded, club members don’t see “Not a club member yet”', async ({ page, demo }) => {
    await shopWithRice(page, demo, 504);
    demo.fail('/users/504', 500);
    await page.goto('/loyalty-club');
    const retry = main(page).getByRole('button', { name: 'Retry' });
    await expect(retry).toBeVisible();
    await expect(main(page)).not.toContainText('Not a club member yet');
    demo.fail('/users/504', 200);
    await retry.click();
    await expect(main(page)).toContainText('70010000504');
    await expect(main(page)).not.toContainText('Continue without a club');
  });

  test('a shopper who joins a club sees the number of their new club card', async ({ page, demo }) => {
    await page.setViewportSize({ width: 360, height: 640 });
    await shopWithRice(page, demo);
    // Some clubs use numbers as the options of a field.
    await page.route(/loyalty\/fields/, async route => {
      const response = await route.fetch();
      await route.fulfill({ response, body: (await response.text()).replace('"male","female"', '1,2') });
    });
    await page.goto('/loyalty-club');
    await main(page).getByRole('button', { name: 'Green Basket Family' }).click();
    await expect(page.getByLabel('Birth Date')).toHaveValue('1988-04-12');
    await page.getByLabel('Gender').selectOption('2');
    const join = button(page, "Join our members' club");
    demo.fail('/users/501/loyalty', 409, { errors: [{ message: 'Too young' }] });
    await join.click();
    await expect(page.getByRole('alertdialog')).toContainText('Loyalty register failed : Too young');
    await button(page, 'OK').click();
    demo.fail('/users/501/loyalty', 200);
    const sent = page.waitForRequest(/users\/501\/loyalty\?/);
    await join.click();
    expect((await sent).postDataJSON().registerData).toMatchObject({
      BirthDate: '1988-04-12',
      Gender: 2,
      retailerLoyaltyClubDriverId: 12,
    });
    await expect(page.getByRole('alertdialog')).toContainText('70120000501');
    // A tap outside closes the message like its button does.
    const reloaded = page.waitForEvent('load');
    await page.mouse.click(5, 5);
    await reloaded;
    await expect(main(page).getByRole('listitem').filter({ hasText: '70120000501' })).toBeInViewport({ ratio: 1 });
  });

  test('a shopper who joins a club sees their new club card even if the response gets lost', async ({ page, demo }) => {
    await shopWithRice(page, demo);
    await page.goto('/loyalty-club?club=12');
    await page.route(/users\/501\/loyalty\?/, async route => {
      await route.fetch();
      await route.abort();
    });
    await button(page, "Join our members' club").click();
    await expect(page.getByRole('alertdialog')).toBeVisible();
    await button(page, 'OK').click();
    await expect(main(page)).toContainText('70120000501');
  });
});

test.describe('in a shop where shoppers have to join a club on another website', () => {
  test.use({
    settings: {
      isExternalLoyaltyClubRegistrationEnabled: true,
      externalLoyaltyClubRegistrationUrl: '/club-provider',
    },
  });

  test('“Checkout” opens the club’s page, which closes only when the shopper has joined', async ({ page, demo }) => {
    await shopWithRice(page, demo);
    await page.goto('/');
    await clickLink(page, '/cart');
    await page.getByRole('button', { name: /^Checkout/ }).click();
    const frame = page.locator('#loyalty_iframe');
    const provider = frame.contentFrame();
    await expect(provider.getByRole('heading')).toHaveText('Welcome, Dana');
    await page.goBack();
    await page.keyboard.press('Escape');
    await provider.getByLabel('I agree').check();

    const join = provider.getByRole('button', { name: 'Join' });
    demo.fail('/users/501', 500);
    await join.click();
    await page.getByRole('alertdialog').getByRole('button').click();
    await expect(frame).toBeVisible();
    demo.fail('/users/501', 200);
    await join.click();
    await expect(frame).toBeHidden();
    await tapCheckout(page, page.getByRole('link', { name: 'Next' }));
  });
});

test('a guest who taps “Join” and logs in as a club member sees the club’s screen', async ({ page }) => {
  // Delays the code of the club's screen.
  const release = await holdRequests(page, /extended-loyalty-club-.*js$/);
  await page.goto('/');
  const join = page.locator('qv-point-redemption').getByRole('button', { name: 'Join' });
  await join.dblclick();
  await expect(join).toHaveAttribute('aria-busy', 'true');
  await join.click({ force: true });
  await release();
  await expect(page).toHaveURL(/\/user-edit\/extended-loyalty/);
  await page.getByLabel('Email').fill('maya@greenbasket.example');
  await page.getByLabel('Password', { exact: true }).fill('basket123');
  await page.keyboard.press('Enter');
  await expect(main(page).getByText('Maya Cohen')).toBeVisible();
});

test.describe('in a shop whose loyalty club has its own picture and colours, and texts only in Hebrew', () => {
  const club = structuredClone(driver);
  const { loyaltyClubs } = Object.assign(club.clientConfig!, {
    joinClub: { 1: 'הצטרפות' },
    extendedLoyaltyClubBackgroundColor: '#000000',
    extendedLoyaltyClubMainTitleColor: '#ffffff',
  });
  loyaltyClubs![1].loyaltyPages!.homepage!.userType![3].backgroundImgs = { mobileImg: '/favicon.svg' };
  club.loyaltyPageDesign = { 0: [{ type: 7, content: { isTitleTextOn: true, titleText: { he: 'מבצעים', en: '' } } }] };
  test.use({ retailer: { loyaltyClubDriver: club, loyaltyClubDrivers: [club] } });

  test('the picture covers the club’s card on the home screen', async ({ page }) => {
    await page.goto('/');
    await expect(page.locator('qv-point-redemption img')).toHaveCSS('width', '366px');
  });

  test('the title above a member’s card can be read on the club’s own colour', async ({ page, demo }) => {
    await logIn(page, demo, 504);
    await page.goto('/user-edit/extended-loyalty');
    await expect(page.getByRole('heading', { name: 'Loyalty club' })).toHaveCSS('color', 'rgb(255, 255, 255)');
  });

  test('the club’s screens show the app’s own texts in English', async ({ page, demo }) => {
    await logIn(page, demo);
    await page.goto('/loyalty-club');
    await expect(button(page, "Join our members' club")).toBeVisible();
    await page.goto('/premium-loyalty-club?loyaltyClubDriverId=3');
    await expect(main(page)).toContainText('Loyalty members enjoy');
  });
});

test.describe('in a shop with its own club card', () => {
  test.use({ retailer: clubWithCard() });

  test('a shopper who opens another screen right after “Join club” still becomes a member', async ({ page, demo }) => {
    await shopWithRice(page, demo);
    await page.goto('/user-edit/extended-loyalty');
    await type(page.getByLabel('ID', { exact: true }), '012345674');
    await page.getByRole('checkbox', { name: 'loyalty terms' }).check();
    demo.delay('/_extended-registration', 1000);
    await button(page, 'Join club').click();
    await clickLink(page, '/');
    await expect(page).toHaveURL(`${demo.url}/`);
    await page.waitForEvent('load');
    expect(dana(demo).loyaltyClubs).toHaveLength(1);
  });

  test('the form for joining the club keeps its typed texts after a reload', async ({ page, demo }) => {
    await logIn(page, demo);
    await page.goto('/user-edit/extended-loyalty');
    const [first, last] = ['First name', 'Last name'].map(name => page.getByLabel(name));
    await type(first, 'Noa');
    dana(demo).lastName = 'Katz';
    await page.reload();
    await expect(last).toHaveValue('Katz');
    await expect(first).toHaveValue('Noa');
  });

  for (const [who, isNew] of [
    ['with a new account', true],
    ['with an existing account', false],
  ] as const)
    test(`a guest can join the club even if the first request gets no response (${who})`, async ({ page, demo }) => {
      await page.goto('/user-edit/extended-loyalty');
      const fill = (name: string, text: string) => page.locator(`[name=${name}]`).fill(text);
      const club = { firstName: 'Noa', lastName: 'Katz', personalId: '012345674', phoneNumber: '0501234567' };
      for (const [name, text] of Object.entries(club)) await fill(name, text);
      await fill('birthDate', '2999-01-01');
      await fill('city', 'Haifa');
      await page.getByRole('option', { name: 'Haifa' }).click();
      await page.getByRole('checkbox', { name: 'loyalty terms' }).check();
      await button(page, 'Continue').click();
      await expect(page.getByText('can’t be in the future')).toBeVisible();
      await fill('birthDate', '1990-01-01');
      await button(page, 'Continue').click();
      await expect(page.getByRole('heading', { name: 'Website registration' })).toBeFocused();
      const { email, password = '' } = isNew ? { email: 'noa@mail.example', password: 'abcdef1' } : dana(demo);
      for (const [name, text] of Object.entries({ email, password, confirmPassword: password })) await fill(name, text);
      await page.getByRole('checkbox', { name: 'terms' }).check();
      await page.route(
        /_extended-registration/,
        async route => {
          if (isNew) await route.fetch();
          await route.abort();
        },
        { times: 1 },
      );
      const join = async () => {
        await page.getByLabel('I’m not a robot').check();
        await button(page, 'Sign up').click();
      };
      await join();
      await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
      await join();
      await expect(page.getByText('you have successfully signed up')).toBeFocused();
      expect(demo.state.shoppers.find(each => each.email === email)).toMatchObject({ loyaltyClubs: [{}] });
    });
});

test.describe('in a shop where every shopper has to join a club', () => {
  const { loyaltyClubDriver: club } = withClubs('withOrder');
  const driver = { ...club, clientConfig: { ...club.clientConfig, isRegisterToClubObligation: true } };
  test.use({ retailer: { loyaltyClubDriver: driver, loyaltyClubDrivers: [driver], premiumFeaturesEnabled: [] } });

  test('a club member whose card number is missing has to enter it before the checkout', async ({ page, demo }) => {
    const membership = { id: 8899, loyaltyClubId: 1, loyaltyClubDriverId: 3, loyaltyVerificationStatus: 1 } as const;
    dana(demo).loyaltyClubs = [membership];
    await shopWithRice(page, demo);
    await page.goto('/cart');
    const number = page.getByLabel('Member number');
    await tapCheckout(page, number);
    await type(number, '55500077712');
    await page.getByLabel('I’m not a robot').check();
    await button(page, 'Connect my card').click();
    const reloaded = page.waitForEvent('load');
    await button(page, 'To the home page').click();
    await reloaded;
    expect(dana(demo).loyaltyClubs).toMatchObject([{ loyaltyCardId: '55500077712' }]);
    await page.goto('/cart');
    await tapCheckout(page, page.getByRole('link', { name: 'Next' }));
  });

  test('a shopper can order products and a new club membership together', async ({ page, demo }) => {
    await shopWithRice(page, demo);
    const id = club.clientConfig!.product!.registerRetailerProductId!;
    const [{ lines }] = demo.state.carts.values();
    lines.set(String(id), { retailerProductId: id, quantity: 1, type: 4, metaData: '{"club":1,"registerData":{}}' });
    await page.goto('/cart/checkout/delivery/address');
    await page.getByRole('heading', { name: 'Checkout' }).waitFor();
    await nextButton(page).click();
    await chooseMorningSlot(page, demo);
    await nextButton(page).click();
    await page.getByRole('radio', { name: 'Call me' }).click();
    await nextButton(page).click();
    await button(page, 'Place order').click();
    await expect(page).toHaveURL(/checkout\/finish\/\d+/);
    await expect(page.getByText('Dana, thank you for shopping at')).toBeVisible();
  });
});

test.describe('in a shop where shoppers join the club with an order', () => {
  const { loyaltyClubDriver: club } = withClubs('withOrder');
  test.use({ retailer: { loyaltyClubDriver: club, loyaltyClubDrivers: [club], premiumFeaturesEnabled: [] } });

  test('if the cart contains a new membership, the club’s screen doesn’t offer another one', async ({ page, demo }) => {
    await shopWithRice(page, demo);
    const id = club.clientConfig!.product!.registerRetailerProductId!;
    const [{ lines }] = demo.state.carts.values();
    lines.set(String(id), { retailerProductId: id, quantity: 1, type: 4, metaData: '{"club":1,"registerData":{}}' });
    await page.goto('/loyalty-club');
    await expect(main(page)).toContainText('Your membership begins with this order');
    await expect(main(page)).not.toContainText('Join');
    await button(page, 'Edit').click();
    await expect(main(page).locator('club-fields')).toBeVisible();
  });

  test('the club’s screen shows a club card that was issued after the page had loaded', async ({ page, demo }) => {
    await logIn(page, demo);
    await page.goto('/');
    await page.locator('open-order').waitFor();
    const loyaltyCardId = '70110000501';
    const membership = { id: 8899, loyaltyClubId: 1, loyaltyClubDriverId: 3, loyaltyVerificationStatus: 2 } as const;
    dana(demo).loyaltyClubs = [{ ...membership, loyaltyCardId }];
    await clickLink(page, '/loyalty-club');
    await expect(main(page)).toContainText(loyaltyCardId);
  });
});

test.describe('in a shop whose club is joined on a partner’s website', () => {
  test.use({ retailer: withClubs('withOrder', 'atProvider') });

  test('the list of clubs shows no alert while the partner hasn’t confirmed a new membership yet', async ({
    page,
    demo,
  }) => {
    const membership = { id: 8898, loyaltyClubId: 1, loyaltyClubDriverId: 4 } as const;
    dana(demo).loyaltyClubs = [{ ...membership, loyaltyVerificationStatus: null }];
    await shopWithRice(page, demo);
    demo.fail('/users/501/loyalty', 409, { error: 'Not a member yet' });
    const refused = page.waitForResponse(answer => answer.status() === 409);
    await page.goto('/loyalty-club');
    await refused;
    await main(page).getByRole('button', { name: 'Club 365' }).click();
    await expect(button(page, "Join our members' club")).toBeVisible();
  });

  test('a new membership is confirmed even if the shopper reloads the shop right after joining', async ({
    page,
    demo,
  }) => {
    await shopWithRice(page, demo);
    await page.goto('/loyalty-club');
    await main(page).getByRole('button', { name: 'Club 365' }).click();
    await button(page, "Join our members' club").click();
    const partner = page.getByRole('dialog').frameLocator('iframe');
    await partner.getByRole('button', { name: 'Join Club 365' }).click();
    await expect(partner.getByText('Thank you')).toBeVisible();
    expect(dana(demo).loyaltyClubs).toMatchObject([{ loyaltyVerificationStatus: null }]);
    await page.reload();
    await expect.poll(() => dana(demo).loyaltyClubs![0].loyaltyVerificationStatus).toBe(2);
  });
});
