import { type Device, nothing, sleep } from './device.ts';
import { chooseHome, isAskedForArea } from './detours.ts';

const PATIENCE = 30_000;

export const isLoggedIn = ({ page }: Device): Promise<boolean> =>
  page.evaluate(() => !!localStorage['userLoginData']).catch(() => true);

export async function logOut(device: Device): Promise<void> {
  const { page } = device;
  await device.press(page.getByRole('button', { name: 'Side menu' }));
  if (!(await device.press(page.getByRole('dialog').getByText('Log out')))) return;
  for (const end = Date.now() + PATIENCE; Date.now() < end && (await isLoggedIn(device));) await sleep(200);
  await device.calm();
}

/** The login that the device has, if any. */
export const loginOf = ({ page }: Device): Promise<{ uid?: number; token?: string }> =>
  page.evaluate(() => JSON.parse((localStorage['userLoginData'] as string) ?? '{}')).catch(() => ({}));

/** That shopper is logged in there, be it only by the link that opened the page. */
export const isOf = async (device: Device, uid: number): Promise<boolean> =>
  device.page.url().includes(`userId=${uid}`) || (await loginOf(device)).uid === uid;

/** Somebody else leaves the device to the household again. Answers whether they could. */
export async function takeBack(device: Device, from: number): Promise<boolean> {
  const { page } = device;
  const end = Date.now() + 2 * PATIENCE;
  do {
    // A device that was cleared asks for them anew.
    await device.press(page.getByRole('button', { name: 'Accept all cookies' }), 300);
    await logOut(device);
    // The login of a link that the device hasn't taken over ends with its page.
    await page.goto('/').catch(nothing);
  } while ((await isOf(device, from)) && Date.now() < end);
  return !(await isOf(device, from));
}

/** By the form, whichever the retailer has, after all that the shop asks first. */
export async function logIn(device: Device): Promise<void> {
  const { page } = device;
  await page.goto('/?loginOrRegister=1').catch(nothing);
  const form = page.getByRole('dialog', { name: 'Log in or sign up' });
  const [email, password] = ['email', 'password'].map(name => form.locator(`[name=${name}]`));
  for (const end = Date.now() + PATIENCE; Date.now() < end && !(await isLoggedIn(device)); await sleep(200)) {
    // That the last login has ended.
    const notice = page.getByRole('alertdialog').getByRole('button');
    const byPassword = form.getByRole('button', { name: /with email and password/i });
    for (const button of [notice, byPassword]) if (await button.isVisible()) await device.press(button);
    if (await isAskedForArea(device)) await chooseHome(device);
    if (!(await email.isVisible())) continue;
    await email.fill('dana@greenbasket.example');
    await password.fill('basket123');
    await password.press('Enter');
    await device.calm();
  }
  // Nobody gives up what they have put in somewhere by logging in.
  await device.press(device.dialog.getByRole('button', { name: /merge/i }), 300);
}

/** From now on this is another device, which knows nobody, but for the area that somebody may have chosen on it. */
export async function replace({ page }: Device, area: object): Promise<void> {
  const forget = (area: object) => {
    // Money that is on its way stays known.
    const isKept = (key: string) => /^(approvedCookies|unanswered.*|.*External.*)$/.test(key);
    for (const key of Object.keys(localStorage)) if (!isKept(key)) localStorage.removeItem(key);
    sessionStorage.clear();
    Object.assign(localStorage, area);
  };
  await page.evaluate(forget, area).catch(nothing);
}
