import { DestroyRef, NgZone, inject } from '@angular/core';
import { tellFault } from './quietly';

/** What is older may have passed while the phone lay in a pocket. */
export const FRESH_MS = 10 * 60_000;

/** A phone that has just woken up may have no network yet: what fails then is tried again so soon, and so often. */
const AGAIN_AFTER = 2000;
const AGAIN = 3;

/** For what depends on "now": when the shopper comes back to the shop, and soon once more if `look` rejects. */
export function whenBack(look: () => unknown): void {
  const destroyRef = inject(DestroyRef);
  let timer: ReturnType<typeof setTimeout> | undefined;
  const tryToLook = async (left: number) => {
    clearTimeout(timer);
    if (document.hidden || destroyRef.destroyed) return;
    try {
      await look();
    } catch (failure) {
      tellFault(failure);
      if (left) timer = setTimeout(() => void tryToLook(left - 1), AGAIN_AFTER);
    }
  };
  const comeBack = () => void tryToLook(AGAIN);
  document.addEventListener('visibilitychange', comeBack);
  addEventListener('online', comeBack);
  destroyRef.onDestroy(() => {
    clearTimeout(timer);
    document.removeEventListener('visibilitychange', comeBack);
    removeEventListener('online', comeBack);
  });
}

/**
 * For what another device may have changed meanwhile: read again when the shopper comes back, once it is ten minutes old.
 * `read` shows no loading, takes nothing away under the finger or from a form, and rejects if it has got no answer: what
 * shows stays then, and is read at the next chance.
 */
export function whenOld(read: () => Promise<unknown>): void {
  let readAt = Date.now();
  whenBack(async () => {
    const before = readAt;
    if (Date.now() - before < FRESH_MS) return;
    readAt = Date.now();
    try {
      await read();
    } catch (failure) {
      readAt = before;
      throw failure;
    }
  });
}

/** Answers when the shopper last touched the page, a key or the wheel, or else when this was first asked. */
export function lastUse(): () => number {
  let usedAt = Date.now();
  const use = () => void (usedAt = Date.now());
  inject(NgZone).runOutsideAngular(() => {
    for (const sign of ['pointerdown', 'keydown', 'wheel'])
      addEventListener(sign, use, { capture: true, passive: true });
  });
  return () => usedAt;
}
