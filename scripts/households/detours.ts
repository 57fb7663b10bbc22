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

const buttonCalled = ({ page }: Device, name: string | RegExp) => page.getByRole('button', { name }).first();

/**
 * Switches to another area, delivery mode or branch, and back. After the return, the cart must be the same as before,
 * except for what the shopper has changed meanwhile.
 */
export const detours = {
  /** Chooses a pickup point that accepts only a few products, often fewer than the cart contains. */
  async pickup(device: Device): Promise<void> {
    await openAreaDialog(device);
    await device.tapIfPossible(device.topDialog.getByText('Or choose branch for pickup'));
    const lockers = device.topDialog.getByRole('listitem').filter({ hasText: device.shop.lockers.name });
    await device.tapIfPossible(lockers.getByRole('button').first());
    await waitForDialogToClose(device);
  },

  async delivery(device: Device): Promise<void> {
    await openAreaDialog(device);
    await chooseHomeArea(device);
  },

  async express(device: Device): Promise<void> {
    await device.openByLink('/');
    await device.tapIfPossible(buttonCalled(device, /^Express/));
  },

  async scheduled(device: Device): Promise<void> {
    await device.openByLink('/');
    await device.tapIfPossible(device.page.locator('delivery-mode-switch button').first());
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

  /** Scans a cart that the shopper has filled in the branch, to have it packed and delivered. */
  async store(device: Device): Promise<void> {
    await device.openByLink('/pick-and-go');
    await device.tapIfPossible(buttonCalled(device, /^Start Pick & Go/i));
  },
};

export const isAreaDialogOpen = ({ page }: Device): Promise<boolean> => page.locator('#area').isVisible();

export async function chooseHomeArea(device: Device): Promise<void> {
  const { page, shop } = device;
  await page.locator('#area').pressSequentially(shop.home, { delay: 40 }).catch(nothing);
  await device.tapIfPossible(page.getByRole('option', { name: new RegExp(`^${shop.home}(,|$)`) }).first());
  await device.tapIfPossible(buttonCalled(device, 'Continue Shopping'));
  await waitForDialogToClose(device);
  device.isBorrowed = false;
}

/** Waits until the area dialog is closed. It may stay open for a while, because the app saves the cart first. */
async function waitForDialogToClose({ topDialog }: Device): Promise<void> {
  await topDialog.waitFor({ state: 'hidden', timeout: 15_000 }).catch(nothing);
}

async function openAreaDialog(device: Device): Promise<void> {
  await device.openByLink('/');
  await device.tapIfPossible(buttonCalled(device, 'Side menu'));
  await device.tapIfPossible(buttonCalled(device, 'Change Area'));
}

const hasStored = ({ page }: Device, key: string, value: number | boolean) =>
  page.evaluate(([key, value]) => localStorage[key] === value, [key, String(value)]).catch(() => false);

/**
 * Whether the shop may remove products from the cart that the branch on the device doesn't sell. It may do so in the
 * checkout, and if the shopper has chosen the other branch. It mustn't if only a link or the neighbour has chosen that
 * branch.
 */
export async function mayRemoveUnsold(device: Device): Promise<boolean> {
  if (device.path.startsWith('/cart/checkout')) return true;
  const isChosen = !device.isBorrowed && (await hasStored(device, 'zentaroIsAreaChosen', true));
  return isChosen && hasStored(device, 'zentaroBranchId', OTHER_BRANCH);
}

/** Returns to the area and the delivery mode in which the household orders. */
export async function returnToHomeArea(device: Device): Promise<void> {
  const { page } = device;
  if (new URL(page.url()).searchParams.has('branchId')) await page.goto('/').catch(nothing);
  if (await hasStored(device, 'zentaroModeToggle', 2)) await detours.scheduled(device);
  if (!(await hasStored(device, 'zentaroBranchAreaId', HOME))) await detours.delivery(device);
  // If the phone's other tab has returned, this tab stays in the other branch until it reloads.
  else if (device.branchId === OTHER_BRANCH) await page.reload().catch(nothing);
}
