import type { Page } from '@playwright/test';

/**
 * The phone app around the page: tests read in `calls` what it was asked for. There screens lie behind a "#" and "back"
 * is the phone's button. Tests needn't know: `goto`, `url` and `goBack` are as in a browser.
 */
export async function inShell(page: Page, platform: 'android' | 'ios' = 'android'): Promise<() => Promise<string[]>> {
  await page.addInitScript(name => {
    if (parent !== window) return;
    const calls: string[] = [];
    const call = (what: string) => () => void calls.push(what);
    const listeners: Record<string, (data: unknown) => void> = {};
    const on = (event: string, listener: (data: unknown) => void) => {
      listeners[event] = listener;
      if (event === 'map_ready') setTimeout(listener);
    };
    const marker = {
      on,
      setPosition: (at: unknown) => calls.push(`pin ${JSON.stringify(at)}`),
    };
    const moveCamera = (camera: { target: unknown }) => {
      listeners['camera_target_changed'](camera);
      listeners['camera_move_end'](camera);
    };
    const map = { on, addMarker: () => marker, moveCamera, remove: () => 0 };
    const nativeShell = {
      maps: { getMap: () => map, infoWindow: () => ({ setContent: () => 0, open: () => 0 }) },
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
    Object.assign(window, { nativeShell, calls, moveCamera });

    // The start page is the web shop's but for this.
    const qv = ((window as unknown as { qv?: object }).qv ??= {});
    let data = { appId: '' };
    Object.defineProperty(qv, 'mobileData', {
      configurable: true,
      get: () => data,
      set: (given: typeof data) => (data = { ...given, appId: given.appId || 'example.shop.app' }),
    });
    Object.assign(qv, { shellHost: location.hostname });
    addEventListener('load', () => document.dispatchEvent(new Event('deviceready')));
  }, platform);
  if (!phones.has(page)) actAsBrowser(page);
  return () => page.evaluate(() => (globalThis as unknown as { calls: string[] }).calls);
}

const phones = new WeakSet<Page>();

function actAsBrowser(page: Page): void {
  phones.add(page);
  const [goto, url, goBack] = [page.goto.bind(page), page.url.bind(page), page.goBack.bind(page)];
  const isInApp = () => url().includes('/#/');
  page.url = () => url().replace('/#/', '/');
  page.goto = async (address, options) => {
    const wanted = address.replace(/^\/(?!#)/, '/#/');
    if (!isInApp() || !wanted.startsWith('/#/')) return goto(wanted, options);
    // Only what follows the "#" differs, for which a browser loads nothing.
    await page.evaluate(to => history.pushState(null, '', to), wanted);
    return page.reload(options);
  };
  page.goBack = async options => {
    if (!isInApp()) return goBack(options);
    await pressBack(page);
    return null;
  };
}

/** The phone's own button. */
export const pressBack = (page: Page) => page.evaluate(() => void document.dispatchEvent(new Event('backbutton')));

/** Pages that the phone app shows in a browser of its own: they lie over the shop and can't reach it. */
export const withBrowser = (page: Page) =>
  page.addInitScript(() => {
    if (parent !== window) return;
    const open = (url: string) => {
      const frame = document.createElement('iframe');
      frame.id = 'phone-browser';
      frame.style.cssText = 'position: fixed; inset: 0; z-index: 9999; width: 100%; height: 100%; background: white';
      frame.src = url;
      const listeners: Partial<Record<string, (event: { url?: string }) => void>> = {};
      // Of a provider's own page the frame tells nothing.
      const address = () => frame.contentDocument?.location.href ?? 'https://provider.example/';
      frame.onload = () => listeners['loadstop']?.({ url: address() });
      document.body.append(frame);
      return {
        addEventListener: (event: string, listener: (event: { url?: string }) => void) => (listeners[event] = listener),
        executeScript: async (script: string) => [(frame.contentWindow as unknown as typeof globalThis).eval(script)],
        close: () => {
          frame.remove();
          listeners['exit']?.({});
        },
      };
    };
    Object.assign((window as unknown as { nativeShell: object }).nativeShell, { inAppBrowser: { open } });
  });
