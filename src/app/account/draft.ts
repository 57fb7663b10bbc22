import { inject } from '@angular/core';
import { tryParseJson } from '../frame/json';
import { inTab } from '../frame/kept';
import { whenLeaving } from '../frame/when-leaving';
import { Session } from './session';

const keyOf = (form: string, uid?: number) => `${form}:${uid ?? ''}`;

const drafts = () => tryParseJson<Record<string, object | undefined>>(inTab.getItem('drafts'), {});

const setDraft = (key: string, draft?: object): void =>
  // A password stays in its field.
  inTab.setItem(
    'drafts',
    JSON.stringify({ ...drafts(), [key]: draft }, (name, value) => (/password/i.test(name) ? undefined : value)),
  );

/** What was typed over what the shop knows of the shopper, which may change before the form is seen again. */
export const typedOver = <T extends object>(known: T, form: T): Partial<T> =>
  Object.fromEntries(Object.entries(form).filter(([name, value]) => value !== known[name as keyof T])) as Partial<T>;

/** A guest's form begins anew. */
export const dropDraft = (form: string): void => setDraft(keyOf(form));

/**
 * Answers what was typed into a form the last time, and keeps what `get` answers, but no password: for who looks something
 * up meanwhile, and whose phone then does away with the app. It ends with the tab, a login or a logout.
 */
export function keepDraft<T extends object>(form: string, get: () => T): Partial<T> {
  const session = inject(Session);
  const uid = session.getUserLoginData()?.uid;
  const key = keyOf(form, uid);
  whenLeaving(() => setDraft(key, session.getUserLoginData()?.uid === uid ? get() : undefined));
  return (drafts()[key] as Partial<T> | undefined) ?? {};
}
