import type { Page } from '@playwright/test';
import type { Demo } from '../demo/server.ts';
import { expect, shopWithRice } from './shop.ts';

/** The retailer's setting that lets shoppers move a placed order to another slot. */
export const changeTimeSlot = { isActive: true, canUpdateBeforeHours: 4, maxPostponeDays: 7 };

export const RICE = 'Basmati rice 10 units';
export const dialog = (page: Page) => page.getByRole('dialog');
export const openOrder = ({ state }: Demo) =>
  state.orders.findLast(({ userId, statusId }) => userId === 501 && statusId === 1)!;
export const confirmButton = (page: Page) => dialog(page).getByRole('button', { name: 'Confirm Update' });
export const editedIds = ({ state }: Demo) => [...state.carts.values()].flatMap(({ editOrderId }) => editOrderId ?? []);
export const feesInEdit = ({ state }: Demo) =>
  [...state.carts.values()].flatMap(({ lines, editOrderId }) =>
    editOrderId ? [...lines.values()].flatMap(each => (each.type === 2 ? each.retailerProductId : [])) : [],
  );

/**
 * Opens the slots to which a placed order can be moved, with rice in the shopper's own cart. Returns the back end's
 * order, and a copy of it as it was before the test changes it.
 */
export async function openSlotsOfOrder(page: Page, demo: Demo) {
  const order = openOrder(demo);
  const before = structuredClone(order);
  await shopWithRice(page, demo);
  await page.goto('/');
  await page.getByRole('button', { name: 'Update order' }).click();
  await dialog(page).getByRole('button', { name: 'Update delivery time' }).dblclick();
  await expect(confirmButton(page)).toBeVisible();
  return { order, before };
}

export const chooseHours = (page: Page, hours: string) => dialog(page).getByRole('button', { name: hours }).click();

/**
 * Opens the dialog for editing a placed order. Returns the button with which the dialog puts the order into the cart.
 * The shopper's own cart is empty unless `withRice` is set.
 */
export async function openEditDialog(page: Page, demo: Demo, { withRice = false } = {}) {
  await shopWithRice(page, demo);
  if (!withRice) demo.state.carts.clear();
  await page.goto(`/orders-history/${openOrder(demo).id}`);
  await page.getByRole('button', { name: 'Edit order' }).click();
  const launch = dialog(page).getByRole('button', { name: 'Update order items' });
  await launch.waitFor();
  return launch;
}
