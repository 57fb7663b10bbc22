import type { Page } from '@playwright/test';

export const login = (page: Page) => page.getByRole('dialog', { name: 'Log in or sign up' });

export async function logIn(page: Page, name: string, password = 'basket123'): Promise<void> {
  await login(page).getByLabel('Email').fill(`${name}@greenbasket.example`);
  await login(page).locator('[name=password]').fill(password);
  await login(page).getByRole('button', { name: 'Log in', exact: true }).click();
}
