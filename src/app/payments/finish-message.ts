import { normalizeFields } from '../frame/api/answer-form';
import { listenForInAppMessage } from '../frame/shell/in-app-message';
import { tryParseUrl } from '../frame/url';
import { openEmptyWindow } from '../frame/widgets/empty-window';
import type { PaymentFinish } from './types';

/** A page on which the shopper adds a card or pays. */
export interface PaymentPage {
  url: string;
  /** Name of the message that the page sends when it is done, its finish message. */
  finish: string;
  /** URLs of the sites that may send this message. Messages from other origins are ignored. */
  from: string[];
}

/**
 * Thrown if a payment page has returned no payment, usually because the shopper has closed it. They may have sent their
 * card before that.
 */
export class PageClosed extends Error {}

interface Dialogs {
  mayGoOn: (until?: Promise<unknown>) => Promise<boolean>;
  alertBlocked: () => Promise<void>;
}

/** Calls the handler with every finish message of the page, until the returned function is called. */
export function listenForFinish({ finish, from }: PaymentPage, handler: (message: PaymentFinish) => void): () => void {
  const listener = ({ data, origin }: MessageEvent) => {
    if (data?.name === finish && isOriginOf(from, origin)) handler(normalizeFields(data));
  };
  window.addEventListener('message', listener);
  return () => window.removeEventListener('message', listener);
}

/**
 * Shows the payment page in the phone app's in-app browser, or else in a pop-up window. If a pop-up window is already
 * open for it, pass this window as `opened`. Returns the page's finish message, or undefined if the page is closed
 * first.
 *
 * `mayGoOn` has to open a dialog that asks the shopper whether to go on with the payment. It is called if the browser
 * has blocked the pop-up, or if the shopper taps the web shop's window, because this hides the pop-up behind it. When
 * `until` settles, the dialog is no longer needed and has to close. `alertBlocked` is called if the browser then opens
 * no pop-up either.
 */
export async function showInWindow(
  page: PaymentPage,
  { mayGoOn, alertBlocked }: Dialogs,
  opened?: Window,
): Promise<PaymentFinish | undefined> {
  const browser = globalThis.nativeShell?.inAppBrowser?.open(page.url, '_blank');
  if (browser) {
    const isTrusted = (url: string) => isOriginOf(page.from, tryParseUrl(url)?.origin ?? 'null');
    return normalizeFields((await listenForInAppMessage(browser, isTrusted)) as PaymentFinish | undefined);
  }
  let popup = opened ?? openEmptyWindow(POPUP_SIZE);
  if (!popup && (await mayGoOn())) {
    popup = openEmptyWindow(POPUP_SIZE);
    if (!popup) await alertBlocked();
  }
  if (!popup) return undefined;
  popup.location.href = page.url;
  let isAsked = false;
  // Asks the shopper whether to bring the hidden pop-up back to the front or to close it.
  const askToReturn = async () => {
    // The shopper has just closed the pop-up, which `check` notices a moment later.
    if (isAsked || popup.closed) return;
    isAsked = true;
    if (await mayGoOn(answer)) popup.focus();
    else popup.close();
    isAsked = false;
  };
  addEventListener('pointerdown', askToReturn);
  const answer = new Promise<PaymentFinish | undefined>(resolve => {
    const settle = (message?: PaymentFinish) => {
      stop();
      removeEventListener('pointerdown', askToReturn);
      removeEventListener('pagehide', abandon);
      clearInterval(check);
      clearTimeout(last);
      resolve(message);
    };
    const stop = listenForFinish(page, settle);
    // If the pop-up stayed open while the web shop reloads, the shopper could pay there for an order that is never
    // sent.
    const abandon = () => {
      popup.close();
      settle();
    };
    addEventListener('pagehide', abandon);
    let last: ReturnType<typeof setTimeout>;
    const check = setInterval(() => {
      if (!popup.closed) return;
      clearInterval(check);
      // A message that the page sent just before the window closed may still arrive.
      last = setTimeout(settle, 500);
    }, 500);
  });
  return answer;
}

export const POPUP_SIZE = 'height=600px,width=600px';

/** Whether the origin belongs to one of the URLs. "null" never does, because all pages without an origin report it. */
const isOriginOf = (addresses: string[], origin: string): boolean =>
  origin !== 'null' && addresses.some(address => new URL(address, location.href).origin === origin);
