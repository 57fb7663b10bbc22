import { InjectionToken, Injector, Provider, inject, runInInjectionContext } from '@angular/core';

type Fn = (...args: never[]) => unknown;

/**
 * Declares a hook: a function that one part of the app calls, and another part provides with `provideHook`. If it isn't
 * provided, the call throws an error.
 */
export const declareHook = <F extends Fn>(name: string): InjectionToken<F> =>
  new InjectionToken<F>(name, {
    providedIn: 'root',
    factory: () =>
      (() => {
        throw new Error(`${name} isn't filled`);
      }) as unknown as F,
  });

/** Provides the function that `declareHook` has declared as `token`. `fn` may call inject() before its first await. */
export const provideHook = <F extends Fn>(token: InjectionToken<F>, fn: NoInfer<F>): Provider => ({
  provide: token,
  useFactory:
    (injector = inject(Injector)) =>
    (...args: Parameters<F>) =>
      runInInjectionContext(injector, () => fn(...args)),
});
