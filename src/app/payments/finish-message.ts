import { inForm } from '../frame/api/answer-form';
import { listenForInAppMessage } from '../frame/shell/in-app-message';
import { tryParseUrl } from '../frame/url';
import type { PaymentFinish } from './types';

/** A page that was opened to add a card or to pay. */
export interface PaymentPage {
  url: string;
  /** What its finish message is called. */
  finish: string;
  /** Addresses whose pages may send that message. */
  from: string[];
}

/** A page was closed before it said anything: before its card was sent, or after. */
export class PageClosed extends Error {}

/** Calls the handler with every finish message, until the answered function is called. */
export function onFinish({ finish, from }: PaymentPage, handler: (message: PaymentFinish) => void): () => void {
  const listener = ({ data, origin }: MessageEvent) => {
    if (data?.name === finish && isFrom(from, origin)) handler(inForm(data));
  };
  window.addEventListener('message', listener);
  return () => window.removeEventListener('message', listener);
}

/**
 * Shows the page in the phone app's own browser, else in a pop-up window, which may be open already. Answers its finish
 * message, or nothing when the window is closed before. `mayGoOn` asks the shopper: browsers block a window that comes too
 * late after a tap, and one whose page never loads keeps them waiting.
 */
export async function showInWindow(
  page: PaymentPage,
  mayGoOn: (until?: Promise<unknown>) => Promise<boolean>,
  opened?: Window,
): Promise<PaymentFinish | undefined> {
  const browser = globalThis.nativeShell?.inAppBrowser?.open(page.url, '_blank');
  if (browser) {
    const isTrusted = (url: string) => isFrom(page.from, tryParseUrl(url)?.origin ?? 'null');
    return inForm((await listenForInAppMessage(browser, isTrusted)) as PaymentFinish | undefined);
  }
  const open = () => window.open(page.url, '_blank', POPUP_SIZE);
  const popup = opened ?? open() ?? ((await mayGoOn()) ? open() : null);
  if (!popup) return undefined;
  if (opened) opened.location.href = page.url;
  let isAsked = false;
  // It goes behind the shop's own window at a tap there, where nothing else would lead back to it, or away from it.
  const ask = async () => {
    if (isAsked) return;
    isAsked = true;
    if (await mayGoOn(answer)) popup.focus();
    else popup.close();
    isAsked = false;
  };
  addEventListener('pointerdown', ask);
  const answer = new Promise<PaymentFinish | undefined>(resolve => {
    const settle = (message?: PaymentFinish) => {
      stop();
      removeEventListener('pointerdown', ask);
      removeEventListener('pagehide', abandon);
      clearInterval(check);
      clearTimeout(last);
      resolve(message);
    };
    const stop = onFinish(page, settle);
    // Left open after a reload it would still take money, for an order that nobody sends any more.
    const abandon = () => {
      popup.close();
      settle();
    };
    addEventListener('pagehide', abandon);
    let last: ReturnType<typeof setTimeout>;
    const check = setInterval(() => {
      if (!popup.closed) return;
      clearInterval(check);
      // What it said before it closed may still be on its way.
      last = setTimeout(settle, 500);
    }, 500);
  });
  return answer;
}

export const POPUP_SIZE = 'height=600px,width=600px';

/** Whether an origin is that of one of the addresses. Pages without any all call theirs "null". */
const isFrom = (addresses: string[], origin: string): boolean =>
  origin !== 'null' && addresses.some(address => new URL(address, location.href).origin === origin);
