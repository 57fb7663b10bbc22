import { Injector, Type, runInInjectionContext } from '@angular/core';
import { Ng2StateDeclaration, RawParams, Transition } from '@uirouter/angular';
import { EnLanguage, loadTexts } from '../../translations/languages';
import { isOutage } from '../api/outage';
import type { Settings } from '../config/settings';
import { loadWithRetries } from '../later';
import { isRootParam } from './root-params';
import { PageAccess } from './page-access';

/** A text to translate, or a function that returns it for the screen's parameters. The function may call inject(). */
export type MetaTag = string | ((params: RawParams) => string | undefined | Promise<string | undefined>);

/** Data of a screen. A nested screen inherits the values that it doesn't set itself. */
export interface StateData {
  stateAccess?: PageAccess;
  bodyClass?: string;
  metaTags?: Partial<Record<'title' | 'description' | 'keywords', MetaTag>>;
  /** For a screen that only shows a text of the retailer: its title, and the name of the setting with the text. */
  text?: { title: string; setting: keyof Settings };
  /** Returns the name of the screen to open instead, if any. May call inject() before its first await. */
  validation?: (params: RawParams) => Promise<string | void>;
}

export interface Screen extends Omit<Ng2StateDeclaration, 'resolve' | 'data' | 'views' | 'component'> {
  name: string;
  data?: StateData;
  /** The name of the view in which the screen is shown. By default, it is the main view. */
  view?: string;
  /**
   * Functions that load values before the screen opens. Each value goes to the input() of the same name. The functions
   * may call inject().
   */
  resolve?: Record<string, (params: RawParams) => unknown>;
  /**
   * The screen to open instead if a value of `resolve` can't be loaded. But after an outage, the shopper is asked
   * whether to retry. Without `failsTo`, the shopper stays on the current screen, or sees the home screen if no screen
   * is open yet.
   */
  failsTo?: string;
  /** Loads the component, at the latest when the screen is first opened. */
  load?: () => Promise<Type<unknown>>;
}

/**
 * The function that `screen()` adds to the declaration of a screen. `fetchScreen()` calls it to load the screen's code.
 */
interface Fetched {
  fetchView?: () => Promise<void>;
}

/** Declares a screen, with its URL and the way to load its code. */
export function screen({ view = '$default@', load, resolve = {}, failsTo, ...state }: Screen): Ng2StateDeclaration {
  const repeated = [...(state.url ?? '').matchAll(/[:{?&](\w+)/g)].map(([, name]) => name).find(isRootParam);
  if (repeated) throw new Error(`${state.name} repeats the root parameter ${repeated}; its address would never match`);
  const target = { component: undefined as unknown as Type<unknown> };
  return {
    ...state,
    resolve: toResolvables(resolve),
    ...(failsTo && {
      redirectTo: async (transition: Transition) => {
        const values = Object.keys(resolve).map(token => transition.injector().getAsync(token));
        return Promise.all(values).then(
          () => undefined,
          error => (isOutage(error) ? undefined : transition.router.stateService.target(failsTo, transition.params())),
        );
      },
    }),
    ...(load && {
      views: { [view]: target },
      fetchView: async () => {
        if (!target.component)
          [target.component] = await loadWithRetries(() => Promise.all([load(), loadTexts(EnLanguage)]));
      },
    }),
  };
}

/**
 * Loads the code of the screens that a transition opens. The router's own `lazyLoad` would do this before the
 * transition starts. If the shopper chose another screen meanwhile, the router wouldn't notice.
 */
export async function fetchScreens(transition: Transition): Promise<void> {
  await Promise.all(transition.entering().map(fetchScreen));
}

/** Loads the code of a screen. If this is called in advance, the screen later opens faster. */
export const fetchScreen = (state: Ng2StateDeclaration): Promise<void> | undefined => (state as Fetched).fetchView?.();

/** Converts the functions in a screen's `resolve` to the form that the router needs. */
export const toResolvables = (resolve: NonNullable<Screen['resolve']>) =>
  Object.entries(resolve).map(([token, get]) => ({
    token,
    deps: [Injector, Transition],
    resolveFn: (injector: Injector, t: Transition) => runInInjectionContext(injector, () => get(t.params())),
  }));
