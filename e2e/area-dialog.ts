import type { Page } from '@playwright/test';

/** Opens the shop in the area Tel Aviv, and then the dialog for choosing another area. Returns the dialog. */
export async function openAreaDialog(page: Page) {
  await page.addInitScript(() => {
    localStorage['zentaroBranchId'] ??= '1';
    localStorage['zentaroBranchAreaId'] ??= '101';
    localStorage['zentaroArea'] ??= 'Tel Aviv';
  });
  await page.goto('/');
  await page.getByRole('button', { name: 'Side menu' }).click();
  await page.getByRole('button', { name: 'Change Area' }).click();
  return page.locator('qv-dialog-container');
}

export const stored = (page: Page, key: string) => page.evaluate(name => localStorage.getItem(name), key);

/** Accepts the area that the dialog has found, and waits until the page has reloaded for that area's branch. */
export async function continueInOtherBranch(page: Page): Promise<void> {
  const reloaded = page.waitForEvent('load');
  await page.getByRole('button', { name: 'Continue Shopping' }).click();
  await reloaded;
}
