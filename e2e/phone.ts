import type { Page } from '@playwright/test';

/**
 * Makes the page run as in the phone app, and fakes the app's native part, the "shell". The returned function returns
 * the calls to the shell.
 *
 * URLs of the phone app contain a "#", and "back" is a button of the phone. Tests needn't care about that, because
 * `goto`, `url` and `goBack` work as in a browser.
 */
export async function fakeShell(page: Page, platform: 'android' | 'ios' = 'android'): Promise<() => Promise<string[]>> {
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
    // Like many shells, calls the listeners of its own events outside Angular's zone.
    const { addEventListener } = document;
    document.addEventListener = function (type: string, ...rest: [EventListener, AddEventListenerOptions?]) {
      const isOfShell = ['deviceready', 'backbutton', 'offline', 'resume'].includes(type);
      (isOfShell ? addEventListener : EventTarget.prototype.addEventListener).call(this, type, ...rest);
    };

    // The tests load the web shop's index.html. With `appId` and `shellHost`, it works as in the phone app.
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
    // Browsers don't load a page if only the part after the "#" has changed, so reload it.
    await page.evaluate(to => history.pushState(null, '', to), wanted);
    return page.reload(options);
  };
  page.goBack = async options => {
    if (!isInApp()) return goBack(options);
    await pressBack(page);
    return null;
  };
}

/** Presses the phone's back button. */
export const pressBack = (page: Page) => page.evaluate(() => void document.dispatchEvent(new Event('backbutton')));

/** Fakes the browser in which the phone app opens external pages. It covers the shop. */
export const fakeBrowser = (page: Page) =>
  page.addInitScript(() => {
    if (parent !== window) return;
    const open = (url: string) => {
      const frame = document.createElement('iframe');
      frame.id = 'phone-browser';
      frame.style.cssText = 'position: fixed; inset: 0; z-index: 9999; width: 100%; height: 100%; background: white';
      frame.src = url;
      const listeners: Partial<Record<string, (event: { url?: string }) => void>> = {};
      // The URL of a page from another host can't be read, so a made-up one takes its place.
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
