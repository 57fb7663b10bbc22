import { type Device, nothing } from './device.ts';

/** Ids of the area where the household lives, and of another branch. */
export const HOME = 101;
export const OTHER_BRANCH = 2;
/** What is stored on a device on which somebody has chosen an area of the other branch. */
export const ELSEWHERE = {
  zentaroBranchId: `${OTHER_BRANCH}`,
  zentaroBranchAreaId: '201',
  zentaroIsAreaChosen: 'true',
};

const button = ({ page }: Device, name: string | RegExp) => page.getByRole('button', { name }).first();

/**
 * Switches to another area, delivery mode or branch, and back. After the return, the cart must be the same as before,
 * except for what the shopper has changed meanwhile.
 */
export const detours = {
  /** Chooses a pickup point that accepts fewer products than the cart contains. */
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

  /**
   * Opens a link to the other branch. That branch is used only for this page, and isn't stored as the shopper's choice.
   */
  async branch({ page }: Device): Promise<void> {
    await page.goto(`/specials?branchId=${OTHER_BRANCH}`).catch(nothing);
  },

  async home({ page }: Device): Promise<void> {
    await page.goto('/').catch(nothing);
  },

  /** Scans a cart that the shopper has filled in the store, to have it packed and delivered. */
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

/** Waits until the area dialog is closed. It may stay open for a while, because the app saves the cart first. */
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

/**
 * Whether the shopper is ordering on the device, or has chosen the other branch there. Opening a link to the other
 * branch isn't a choice, and neither is an area that the neighbour has chosen.
 */
export async function hasMoved(device: Device): Promise<boolean> {
  if (device.path.startsWith('/cart/checkout')) return true;
  const isChosen = !device.isBorrowed && (await keeps(device, 'zentaroIsAreaChosen', true));
  return isChosen && keeps(device, 'zentaroBranchId', OTHER_BRANCH);
}

/** Returns to the area and the delivery mode in which the household orders. */
export async function comeHome(device: Device): Promise<void> {
  const { page } = device;
  if (new URL(page.url()).searchParams.has('branchId')) await page.goto('/').catch(nothing);
  if (await keeps(device, 'zentaroModeToggle', 2)) await detours.scheduled(device);
  if (!(await keeps(device, 'zentaroBranchAreaId', HOME))) await detours.delivery(device);
}
