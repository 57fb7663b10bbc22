import { inject } from '@angular/core';
import { tryParseJson } from '../frame/json';
import { inTab } from '../frame/kept';
import { whenLeaving } from '../frame/when-leaving';
import { Session } from './session';

/** For how long a guest's holds: the next one may be somebody else. */
const GUEST_MS = 10 * 60_000;

interface Draft {
  at: number;
  /** As JSON. */
  form: string;
}

/** Those of shoppers say whose they are. */
type Drafts = Record<string, Draft | undefined>;

const read = (key: 'drafts' | 'ownDrafts') => tryParseJson<Drafts>(inTab.getItem(key), {});

const change = (key: 'drafts' | 'ownDrafts', changed: Drafts): void =>
  inTab.setItem(key, JSON.stringify({ ...read(key), ...changed }));

/** A password stays in its field. */
const written = (form: object): string =>
  JSON.stringify(form, (name, value) => (/password/i.test(name) ? undefined : value));

/** What was typed over what the shop knows of the shopper, which may change before the form is seen again. */
export const typedOver = <T extends object>(known: T, form: T): Partial<T> =>
  Object.fromEntries(Object.entries(form).filter(([name, value]) => value !== known[name as keyof T])) as Partial<T>;

/** A guest's form begins anew. */
export const dropDraft = (form: string): void => change('drafts', { [form]: undefined });

/**
 * Answers what was typed into a form the last time, and keeps what `get` answers, but no password: for who looks something
 * up meanwhile, and whose phone then does away with the app. It ends with the tab or a logout. Who began it as a guest
 * takes it along into their login; a login that has expired finds it again.
 */
export function keepDraft<T extends object>(form: string, get: () => T): Partial<T> {
  const session = inject(Session);
  const { logouts } = session;
  const uid = session.getUserLoginData()?.uid;
  whenLeaving(() => {
    if (session.logouts !== logouts) return;
    const now = session.getUserLoginData()?.uid;
    const owner = uid ?? now;
    // It isn't for who has logged in since.
    if (now && owner !== now) return;
    const draft = { at: Date.now(), form: written(get()) };
    change('drafts', { [form]: owner ? undefined : draft });
    if (owner) change('ownDrafts', { [`${form}:${owner}`]: draft });
  });
  const { [form]: guests } = read('drafts');
  const { [`${form}:${uid}`]: own } = read('ownDrafts');
  const recent = guests && Date.now() < guests.at + GUEST_MS ? guests : undefined;
  const latest = uid && own && !(recent && recent.at > own.at) ? own : recent;
  return tryParseJson<Partial<T>>(latest?.form, {});
}
