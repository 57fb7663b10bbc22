import { type Device, nothing } from './device.ts';

/** Where households are at home, and another branch. */
export const HOME = 101;
export const OTHER_BRANCH = 2;
/** What a device knows on which somebody has chosen an area of that branch. */
export const ELSEWHERE = {
  zentaroBranchId: `${OTHER_BRANCH}`,
  zentaroBranchAreaId: '201',
  zentaroIsAreaChosen: 'true',
};

const button = ({ page }: Device, name: string | RegExp) => page.getByRole('button', { name }).first();

/** Where shoppers look in between. Afterwards the cart has to be what it was, but for what they did meanwhile. */
export const detours = {
  /** A point that takes fewer products than the cart has. */
  async pickup(device: Device): Promise<void> {
    await askForArea(device);
    await device.press(device.dialog.getByText('Or choose branch for pickup'));
    const lockers = device.dialog.getByRole('listitem').filter({ hasText: device.shop.lockers.name });
    await device.press(lockers.getByRole('button').first());
    await isTaken(device);
  },

  async delivery(device: Device): Promise<void> {
    await askForArea(device);
    await chooseHome(device);
  },

  async express(device: Device): Promise<void> {
    await device.go('/');
    await device.press(button(device, /^Express/));
  },

  async scheduled(device: Device): Promise<void> {
    await device.go('/');
    await device.press(device.page.locator('delivery-mode-switch button').first());
  },

  /** A link leads there, and counts for no more than that page. */
  async branch({ page }: Device): Promise<void> {
    await page.goto(`/specials?branchId=${OTHER_BRANCH}`).catch(nothing);
  },

  async home({ page }: Device): Promise<void> {
    await page.goto('/').catch(nothing);
  },

  /** To have a cart packed that was filled in the store. */
  async store(device: Device): Promise<void> {
    await device.go('/pick-and-go');
    await device.press(button(device, /^Start Pick & Go/i));
  },
};

export const isAskedForArea = ({ page }: Device): Promise<boolean> => page.locator('#area').isVisible();

export async function chooseHome(device: Device): Promise<void> {
  const { page, shop } = device;
  await page.locator('#area').pressSequentially(shop.home, { delay: 40 }).catch(nothing);
  await device.press(page.getByRole('option', { name: new RegExp(`^${shop.home}(,|$)`) }).first());
  await device.press(button(device, 'Continue Shopping'));
  await isTaken(device);
  device.isBorrowed = false;
}

/** The choice may wait for the cart. */
async function isTaken({ dialog }: Device): Promise<void> {
  await dialog.waitFor({ state: 'hidden', timeout: 15_000 }).catch(nothing);
}

async function askForArea(device: Device): Promise<void> {
  await device.go('/');
  await device.press(button(device, 'Side menu'));
  await device.press(button(device, 'Change Area'));
}

const keeps = ({ page }: Device, key: string, value: number | boolean) =>
  page.evaluate(([key, value]) => localStorage[key] === value, [key, String(value)]).catch(() => false);

/** The shopper has chosen the other branch there, and doesn't only look at it, or orders from it. */
export async function hasMoved(device: Device): Promise<boolean> {
  if (device.path.startsWith('/cart/checkout')) return true;
  const isChosen = !device.isBorrowed && (await keeps(device, 'zentaroIsAreaChosen', true));
  return isChosen && keeps(device, 'zentaroBranchId', OTHER_BRANCH);
}

/** Back to where the household orders for. */
export async function comeHome(device: Device): Promise<void> {
  const { page } = device;
  if (new URL(page.url()).searchParams.has('branchId')) await page.goto('/').catch(nothing);
  if (await keeps(device, 'zentaroModeToggle', 2)) await detours.scheduled(device);
  if (!(await keeps(device, 'zentaroBranchAreaId', HOME))) await detours.delivery(device);
}
