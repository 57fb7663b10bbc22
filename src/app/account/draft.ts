import { inject } from '@angular/core';
import { tryParseJson } from '../frame/json';
import { whenLeaving } from '../frame/when-leaving';
import { Session } from './session';

const keyOf = (form: string, uid?: number) => `draft:${form}:${uid ?? ''}`;

/** What was typed over what the shop knows of the shopper, which may change before the form is seen again. */
export const typedOver = <T extends object>(known: T, form: T): Partial<T> =>
  Object.fromEntries(Object.entries(form).filter(([name, value]) => value !== known[name as keyof T])) as Partial<T>;

/** A guest's form begins anew. */
export const dropDraft = (form: string): void => sessionStorage.removeItem(keyOf(form));

/**
 * Answers what was typed into a form the last time, and keeps what `get` answers, but no password: for who looks something
 * up meanwhile, and whose phone then does away with the app. It ends with the tab, a login or a logout.
 */
export function keepDraft<T extends object>(form: string, get: () => T): Partial<T> {
  const session = inject(Session);
  const uid = session.getUserLoginData()?.uid;
  const key = keyOf(form, uid);
  const keep = () => {
    if (session.getUserLoginData()?.uid !== uid) sessionStorage.removeItem(key);
    else
      sessionStorage.setItem(
        key,
        JSON.stringify(get(), (name, value) => (/password/i.test(name) ? undefined : value)),
      );
  };
  whenLeaving(keep);
  return tryParseJson<Partial<T>>(sessionStorage.getItem(key), {});
}
