import { type Device, nothing, sleep } from './device.ts';
import { chooseHomeArea, isAreaDialogOpen } from './detours.ts';

const PATIENCE = 30_000;

export const isLoggedIn = ({ page }: Device): Promise<boolean> =>
  page.evaluate(() => !!localStorage['userLoginData']).catch(() => true);

export async function logOut(device: Device): Promise<void> {
  const { page } = device;
  await device.tapIfPossible(page.getByRole('button', { name: 'Side menu' }));
  if (!(await device.tapIfPossible(page.getByRole('dialog').getByText('Log out')))) return;
  for (const end = Date.now() + PATIENCE; Date.now() < end && (await isLoggedIn(device));) await sleep(200);
  await device.waitUntilIdle();
}

/** Returns the login that is stored on the device, or an empty object. */
export const readLogin = ({ page }: Device): Promise<{ uid?: number; token?: string }> =>
  page.evaluate(() => JSON.parse((localStorage['userLoginData'] as string) ?? '{}')).catch(() => ({}));

/** Whether a shopper is logged in on the device, by a stored login or by the link that opened the page. */
export const isUsedBy = async (device: Device, uid: number): Promise<boolean> =>
  device.page.url().includes(`userId=${uid}`) || (await readLogin(device)).uid === uid;

/** Logs out another shopper who has used the device. Returns whether that worked. */
export async function logOutOther(device: Device, from: number): Promise<boolean> {
  const { page } = device;
  // On the faulty network, the back end may refuse several logouts in a row.
  const end = Date.now() + 4 * PATIENCE;
  do {
    // If the app has cleared the storage because a login had expired, it asks for consent to cookies again. That dialog
    // covers the side menu, and a busy machine shows it late.
    await device.waitUntilIdle();
    await device.tapIfPossible(page.getByRole('button', { name: 'Accept all cookies' }), 300);
    await logOut(device);
    // A login by a link that isn't stored on the device ends when another page is opened.
    await page.goto('/').catch(nothing);
  } while ((await isUsedBy(device, from)) && Date.now() < end);
  return !(await isUsedBy(device, from));
}

/** Logs in with the retailer's login form, after answering the dialogs that may appear before it. */
export async function logIn(device: Device): Promise<void> {
  const { page } = device;
  await page.goto('/?loginOrRegister=1').catch(nothing);
  const form = page.getByRole('dialog', { name: 'Log in or sign up' });
  const [email, password] = ['email', 'password'].map(name => form.locator(`[name=${name}]`));
  for (const end = Date.now() + PATIENCE; Date.now() < end && !(await isLoggedIn(device)); await sleep(200)) {
    // The button of the alert that the last login has expired.
    const notice = page.getByRole('alertdialog').getByRole('button');
    const byPassword = form.getByRole('button', { name: /with email and password/i });
    for (const button of [notice, byPassword]) if (await button.isVisible()) await device.tapIfPossible(button);
    if (await isAreaDialogOpen(device)) await chooseHomeArea(device);
    if (!(await email.isVisible())) continue;
    await email.fill('dana@greenbasket.example');
    await password.fill('basket123');
    await password.press('Enter');
    await device.waitUntilIdle();
  }
  // Merges the guest's cart and the shopper's cart, so that logging in loses no products.
  await device.tapIfPossible(device.topDialog.getByRole('button', { name: /merge/i }), 300);
}

/**
 * Clears the storage of the device, as if it were a new one. `area` has the entries of an area that somebody has chosen
 * on the new device.
 */
export async function clearStorage({ page }: Device, area: object): Promise<void> {
  const clearExceptPayments = (area: object) => {
    // Keeps the consent to cookies, and the notes about orders and payments that aren't finished.
    const isKept = (key: string) => /^(approvedCookies|unanswered.*|.*External.*)$/.test(key);
    for (const key of Object.keys(localStorage)) if (!isKept(key)) localStorage.removeItem(key);
    sessionStorage.clear();
    Object.assign(localStorage, area);
  };
  await page.evaluate(clearExceptPayments, area).catch(nothing);
}
