import type { InAppWindow } from './native-shell';

/**
 * What a page reports in the shell's browser, such as a finished payment; nothing when the shopper closes it first. Only
 * a page that is trusted and has something to say ends the wait, and closes the browser.
 */
export function listenForInAppMessage(browser: InAppWindow, isTrusted: (url: string) => boolean): Promise<unknown> {
  return new Promise(resolve => {
    let isDone = false;
    const finish = (message?: unknown) => {
      isDone = true;
      resolve(message);
    };
    // What the last page said may still be on its way.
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
