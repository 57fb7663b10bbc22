import type { Retailer } from '../config/retailer';
import type { InAppWindow } from './native-shell';

/**
 * Hands on what a page of the back end reports in the shell's browser, such as a finished payment, as a message to this
 * window, and closes the browser then.
 */
export function listenForInAppMessage(browser: InAppWindow, retailer: Retailer): void {
  let isClosed = false;
  browser.addEventListener('exit', () => (isClosed = true));
  browser.addEventListener('loadstop', async ({ url = '' }) => {
    if (isClosed || !retailer.isOwnAddress(url)) return;
    const [message] = await browser.executeScript('window.qv && window.qv.message');
    if (!message || isClosed) return;
    isClosed = true;
    window.postMessage(message, location.origin);
    browser.close();
  });
}
