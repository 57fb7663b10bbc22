import type { InAppWindow } from './native-shell';

/**
 * Waits for the message of a page in the phone app's in-app browser, for example about a finished payment. Then closes
 * the browser and returns the message. Ignores pages that aren't trusted. Returns undefined if the shopper closes the
 * browser first.
 */
export function listenForInAppMessage(browser: InAppWindow, isTrusted: (url: string) => boolean): Promise<unknown> {
  return new Promise(resolve => {
    let isDone = false;
    const finish = (message?: unknown) => {
      isDone = true;
      resolve(message);
    };
    // Waits a moment, because the message of the last page may still arrive.
    browser.addEventListener('exit', () => setTimeout(finish, 500));
    browser.addEventListener('loadstop', async ({ url = '' }) => {
      if (isDone || !isTrusted(url)) return;
      const [message] = await browser.executeScript('window.qv && window.qv.message').catch(() => []);
      if (!message || isDone) return;
      finish(message);
      browser.close();
    });
  });
}
