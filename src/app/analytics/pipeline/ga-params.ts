import { PARAMETERS_WITHIN } from '../enums';

/** Data that is sent with an order, so that analytics can connect the order with the shopper's visit. */
export interface GaParams {
  err?: string;
  d?: number;
  /** The platform, the mode (one of `MODES` in `pipeline.ts`), and whether analytics may record events. */
  ga_gp?: string;
  ga_gm?: number;
  ga_gc?: boolean;
  /** The ids that analytics has given to this client and to this session. */
  ga_gci?: string;
  ga_gsi?: string;
  /** The `problems` and the `warnings` of `Pipeline`. */
  ga_err?: string;
  ga_warn?: string;
  dl_len?: number;
}

const LATE = Symbol();

/** Reports a problem. `message` is sent to analytics for debugging, and `warning` with the order. */
export type Warn = (message: string, warning: string) => void;

interface Id {
  /** The id's name in debug messages. The tag function `gtag` uses the same name with "_". */
  name: 'client id' | 'session id';
  /** Returns the name of the cookie that contains the id. */
  cookie: (measurementId: string) => string;
  pattern: RegExp;
}

export const CLIENT_ID: Id = { name: 'client id', cookie: () => '_ga', pattern: /GA\d\.\d\.(.+)/ };
export const SESSION_ID: Id = { name: 'session id', cookie: id => `_ga_${id.slice(2)}`, pattern: /GS\d\.\d\.(\w+)/ };

/** Returns an id from the cookie of the page's analytics tag. If that is missing, asks the tag function `gtag`. */
export async function findTagId(id: Id, measurementId: string, warn: Warn): Promise<string | undefined> {
  const key = id.name.replace(' ', '');
  const message = `analytics error on getting ${id.name}`;
  try {
    const start = `${id.cookie(measurementId)}=`;
    const cookie = document.cookie.split('; ').find(each => each.startsWith(start));
    const kept = cookie && id.pattern.exec(cookie.slice(start.length))?.[1];
    if (kept) return kept;
    warn(`${message} cookie`, `${key}-cookie`);
  } catch {
    const reader = id === CLIENT_ID ? 'getClientIdStorage' : 'getSessionIdStorage';
    warn(`${message} ${reader}`, `${key}-${reader}`);
  }
  const field = id.name.replace(' ', '_');
  const asked = new Promise<unknown>(resolve => globalThis.gtag?.('get', measurementId, field, resolve));
  const answer = await orLate(asked);
  if (answer === LATE) warn(`analytics error on gtag callback ${id.name} gtm`, `gtag-${key}-gtm`);
  else if (answer) return String(answer);
  else if (measurementId.startsWith('G-')) warn(`${message} gtm`, `${key}-gtm`);
  return undefined;
}

/** Returns the id that the phone app's analytics has given to this installation. */
export async function findNativeId(ask: () => Promise<string>, warn: Warn): Promise<string | undefined> {
  const answer = await orLate(ask().catch(() => ''));
  if (answer === LATE) warn('analytics error on getId promise client id firebase', 'getId-clientid-firebase');
  else if (answer) return answer;
  else warn('analytics error on getting client id firebase', 'clientid-firebase');
  return undefined;
}

const orLate = <T>(asked: Promise<T>): Promise<T | typeof LATE> =>
  Promise.race([asked, new Promise<typeof LATE>(resolve => setTimeout(() => resolve(LATE), PARAMETERS_WITHIN))]);
