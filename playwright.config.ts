import { defineConfig } from '@playwright/test';
import { type Dialect, dialects } from './demo/data/dialect.ts';
import type { Beside } from './e2e/shop.ts';
import { findChromium } from './scripts/chromium.mjs';

const inApp = { name: 'phone app', use: { inApp: true } };

// `SHOP_DIALECT` makes the back end of every test send its responses in another format.
const dialect = process.env['SHOP_DIALECT'] as Dialect | undefined;
if (dialect && !(dialect in dialects))
  throw new Error(`SHOP_DIALECT must be one of ${Object.keys(dialects).join(', ')}`);

// `SHOP_LINE=shaky` delays the responses of the back end, so that they may arrive in another order.
const line = process.env['SHOP_LINE'] as 'shaky' | undefined;
if (line && line !== 'shaky') throw new Error('SHOP_LINE must be "shaky" or unset');

// `SHOP_BESIDE=device` or `tab` opens the shop on a second device or in a second tab during every test. Nothing is
// tapped there.
const beside = process.env['SHOP_BESIDE'] as Beside | undefined;
if (beside && beside !== 'device' && beside !== 'tab') throw new Error('SHOP_BESIDE must be "device", "tab" or unset');

export default defineConfig<{ inApp: boolean; dialect?: Dialect; line?: 'shaky'; beside?: Beside }>({
  // `SHOP_IN_APP=1` runs all tests as in the phone app. Otherwise all tests run as in a browser, and two journeys also
  // as in the phone app.
  projects: process.env['SHOP_IN_APP']
    ? [inApp]
    : [{ name: 'browser' }, { ...inApp, testMatch: /journey-(first|weekly)-order/ }],
  testDir: 'e2e',
  testMatch: '*.e2e.ts',
  fullyParallel: true,
  forbidOnly: !!process.env['CI'],
  // On a busy machine, a test may fail although the shop works, so it gets three attempts. With `SHOP_LINE` or
  // `SHOP_BESIDE` it gets only one, because these look for faults of the shop that appear only now and then.
  retries: line || beside ? 0 : process.env['CI'] || process.env['npm_lifecycle_event'] === 'e2e' ? 2 : 0,
  workers: 4,
  reporter: 'list',
  // The timeouts are long, because the machines that run the tests may be busy.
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
