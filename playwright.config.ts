import { defineConfig } from '@playwright/test';
import { type Dialect, dialects } from './demo/data/dialect.ts';
import type { Beside } from './e2e/shop.ts';
import { findChromium } from './scripts/chromium.mjs';

const inApp = { name: 'phone app', use: { inApp: true } };

// With `SHOP_DIALECT` the back end of every test writes its answers in another form.
const dialect = process.env['SHOP_DIALECT'] as Dialect | undefined;
if (dialect && !(dialect in dialects)) throw new Error(`SHOP_DIALECT is one of ${Object.keys(dialects).join(', ')}`);

// With `SHOP_LINE=shaky` its answers come late and overtake each other.
const line = process.env['SHOP_LINE'] as 'shaky' | undefined;
if (line && line !== 'shaky') throw new Error('SHOP_LINE is "shaky", if anything');

// With `SHOP_BESIDE=device` or `tab` the shopper has another one, which lies beside the test's and is only looked at.
const beside = process.env['SHOP_BESIDE'] as Beside | undefined;
if (beside && beside !== 'device' && beside !== 'tab') throw new Error('SHOP_BESIDE is "device" or "tab", if anything');

export default defineConfig<{ inApp: boolean; dialect?: Dialect; line?: 'shaky'; beside?: Beside }>({
  // With `SHOP_IN_APP=1` every test runs as in the phone app, else these journeys do so, too.
  projects: process.env['SHOP_IN_APP']
    ? [inApp]
    : [{ name: 'browser' }, { ...inApp, testMatch: /journey-(first|weekly)-order/ }],
  testDir: 'e2e',
  testMatch: '*.e2e.ts',
  fullyParallel: true,
  forbidOnly: !!process.env['CI'],
  // A busy machine may miss a moment; what fails three times is broken. On a bad line it is the shop that may miss one.
  retries: line || beside ? 0 : process.env['CI'] || process.env['npm_lifecycle_event'] === 'e2e' ? 2 : 0,
  workers: 4,
  reporter: 'list',
  // Machines that run the tests may be busy.
  expect: { timeout: 15_000 },
  timeout: beside ? 120_000 : 60_000,
  use: {
    dialect,
    line,
    beside,
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    trace: 'on-first-retry',
    launchOptions: { executablePath: findChromium() },
  },
});
