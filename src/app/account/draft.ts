import { inject } from '@angular/core';
import { tryParseJson } from '../frame/json';
import { inTab } from '../frame/kept';
import { onHideOrDestroy } from '../frame/when-leaving';
import { Session } from './session';

/** How long a guest's draft is valid. After that, somebody else may be using the device. */
const GUEST_MS = 10 * 60_000;

interface Draft {
  at: number;
  /** The form's values as JSON. */
  form: string;
}

/** Drafts by the name of their form. In "ownDrafts", the keys also contain the shopper's id. */
type Drafts = Record<string, Draft | undefined>;

const readDrafts = (key: 'drafts' | 'ownDrafts') => tryParseJson<Drafts>(inTab.getItem(key), {});

const updateDrafts = (key: 'drafts' | 'ownDrafts', changed: Drafts): void =>
  inTab.setItem(key, JSON.stringify({ ...readDrafts(key), ...changed }));

/** Returns the form's values as JSON, without passwords. */
const toJsonWithoutPasswords = (form: object): string =>
  JSON.stringify(form, (name, value) => (/password/i.test(name) ? undefined : value));

/**
 * Returns the values in `form` that differ from the `known` ones. A draft should contain only these, because the known
 * data may have changed when the draft is restored.
 */
export const getChangedFields = <T extends object>(known: T, form: T): Partial<T> =>
  Object.fromEntries(Object.entries(form).filter(([name, value]) => value !== known[name as keyof T])) as Partial<T>;

/** Removes a guest's draft, so that the form doesn't restore it. */
export const dropDraft = (form: string): void => updateDrafts('drafts', { [form]: undefined });

/**
 * Returns the stored draft of a form. When the form closes or the app is hidden, stores a new draft: what `get`
 * returns, without passwords. (A phone may discard a hidden app.) A logout removes the draft, and so does closing the
 * tab. A login doesn't, unless the draft belongs to another shopper.
 */
export function restoreAndKeepDraft<T extends object>(form: string, get: () => T): Partial<T> {
  const session = inject(Session);
  const { logoutCount } = session;
  const uid = session.getUserLoginData()?.uid;
  onHideOrDestroy(() => {
    if (session.logoutCount !== logoutCount) return;
    const now = session.getUserLoginData()?.uid;
    const owner = uid ?? now;
    // Another shopper has logged in since the form was opened, and must not get this draft.
    if (now && owner !== now) return;
    const draft = { at: Date.now(), form: toJsonWithoutPasswords(get()) };
    updateDrafts('drafts', { [form]: owner ? undefined : draft });
    if (owner) updateDrafts('ownDrafts', { [`${form}:${owner}`]: draft });
  });
  const { [form]: guests } = readDrafts('drafts');
  const { [`${form}:${uid}`]: own } = readDrafts('ownDrafts');
  const recent = guests && Date.now() < guests.at + GUEST_MS ? guests : undefined;
  const latest = uid && own && !(recent && recent.at > own.at) ? own : recent;
  return tryParseJson<Partial<T>>(latest?.form, {});
}
