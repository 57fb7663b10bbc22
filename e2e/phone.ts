import type { Page } from '@playwright/test';

/** The phone app around the page: tests read in `calls` what it was asked for. */
export async function inShell(page: Page, platform: 'android' | 'ios' = 'android'): Promise<() => Promise<string[]>> {
  await page.addInitScript(name => {
    const calls: string[] = [];
    const call = (what: string) => () => void calls.push(what);
    const nativeShell = {
      platform: name,
      osVersion: '17.1',
      exitApp: call('exit'),
      appVersion: { getVersionNumber: async () => '1.0.0', getUpdateInfo: async () => ({ updateAvailability: 2 }) },
      splashScreen: { hide: call('splash') },
      attribution: { start: async (options: object) => void calls.push(`attribution ${JSON.stringify(options)}`) },
      appRating: {
        promptForRating: ({ storeAppURL }: { storeAppURL: object }) =>
          void calls.push(`rating ${JSON.stringify(storeAppURL)}`),
      },
      permissions: { getStatus: async () => (calls.includes('push') ? 'granted' : 'not_requested') },
      trackingTransparency: {
        getState: async () => ({ isLimited: true, isDetermined: calls.includes('tracking') }),
        request: async () => !!calls.push('tracking'),
      },
      push: {
        init: () => {
          calls.push('push');
          const on = (event: string, listener: (data: object) => void) => {
            if (event === 'registration') listener({ registrationId: 'token-1' });
            else Object.assign(window, { receive: listener });
          };
          return { on };
        },
      },
    };
    Object.assign(window, { nativeShell, calls });
    addEventListener('load', () => document.dispatchEvent(new Event('deviceready')));
  }, platform);
  return () => page.evaluate(() => (globalThis as unknown as { calls: string[] }).calls);
}
