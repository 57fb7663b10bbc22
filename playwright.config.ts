import { defineConfig } from '@playwright/test';
import { findChromium } from './scripts/chromium.mjs';

const inApp = { name: 'phone app', use: { inApp: true } };

export default defineConfig<{ inApp: boolean }>({
  // With `SHOP_IN_APP=1` every test runs as in the phone app, else these journeys do so, too.
  projects: process.env['SHOP_IN_APP']
    ? [inApp]
    : [{ name: 'browser' }, { ...inApp, testMatch: /journey-(first|weekly)-order/ }],
  testDir: 'e2e',
  testMatch: '*.e2e.ts',
  fullyParallel: true,
  forbidOnly: !!process.env['CI'],
  // A busy machine may miss a moment; what fails three times is broken.
  retries: process.env['CI'] || process.env['npm_lifecycle_event'] === 'e2e' ? 2 : 0,
  workers: 4,
  reporter: 'list',
  // Machines that run the tests may be busy.
  expect: { timeout: 15_000 },
  timeout: 60_000,
  use: {
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    trace: 'on-first-retry',
    launchOptions: { executablePath: findChromium() },
  },
});
