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

const keyOf = (form: string, uid?: number) => `${form}:${uid ?? ''}`;

const drafts = () => tryParseJson<Record<string, Draft | undefined>>(inTab.getItem('drafts'), {});

const setDrafts = (changed: Record<string, Draft | undefined>): void =>
  inTab.setItem('drafts', JSON.stringify({ ...drafts(), ...changed }));

/** A password stays in its field. */
const written = (form: object): string =>
  JSON.stringify(form, (name, value) => (/password/i.test(name) ? undefined : value));

/** What was typed over what the shop knows of the shopper, which may change before the form is seen again. */
export const typedOver = <T extends object>(known: T, form: T): Partial<T> =>
  Object.fromEntries(Object.entries(form).filter(([name, value]) => value !== known[name as keyof T])) as Partial<T>;

/** A guest's form begins anew. */
export const dropDraft = (form: string): void => setDrafts({ [keyOf(form)]: undefined });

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
    const owner = uid ?? session.getUserLoginData()?.uid;
    setDrafts({ [keyOf(form)]: undefined, [keyOf(form, owner)]: { at: Date.now(), form: written(get()) } });
  });
  const { [keyOf(form)]: guests, [keyOf(form, uid)]: own } = drafts();
  const recent = guests && Date.now() < guests.at + GUEST_MS ? guests : undefined;
  const latest = uid && own && !(recent && recent.at > own.at) ? own : recent;
  return tryParseJson<Partial<T>>(latest?.form, {});
}
