import { Injector, Type, runInInjectionContext } from '@angular/core';
import { Ng2StateDeclaration, RawParams, Transition } from '@uirouter/angular';
import { EnLanguage, loadTexts } from '../../translations/languages';
import { isOutage } from '../api/outage';
import type { Settings } from '../config/settings';
import { insist } from '../later';
import { isRootParam } from './root-params';
import { PageAccess } from './page-access';

/** A text to be translated, or what answers it for the screen's parameters; that may call inject(). */
export type MetaTag = string | ((params: RawParams) => string | undefined | Promise<string | undefined>);

/** A state's data; a nested screen takes from its parent what it doesn't say itself. */
export interface StateData {
  stateAccess?: PageAccess;
  bodyClass?: string;
  metaTags?: Partial<Record<'title' | 'description' | 'keywords', MetaTag>>;
  /** All that the screen shows: a text of the retailer's, by its setting, under its title. */
  text?: { title: string; setting: keyof Settings };
  /** Answers the name of the state to go to instead, if any. May call inject() before its first await. */
  validation?: (params: RawParams) => Promise<string | void>;
}

export interface Screen extends Omit<Ng2StateDeclaration, 'resolve' | 'data' | 'views' | 'component'> {
  name: string;
  data?: StateData;
  /** The place that it fills; the main view unless said otherwise. */
  view?: string;
  /** Values got before the screen opens; each reaches its input() of the same name. May call inject(). */
  resolve?: Record<string, (params: RawParams) => unknown>;
  /** The screen to open instead when there is no such value; without it the shopper stays where they are. */
  failsTo?: string;
  /** Fetches the component when the screen is first opened. */
  load?: () => Promise<Type<unknown>>;
}

/** What a declared screen keeps for `fetchScreen`. */
interface Fetched {
  fetchView?: () => Promise<void>;
}

/** Declares a screen's address and how to get its code. */
export function screen({ view = '$default@', load, resolve = {}, failsTo, ...state }: Screen): Ng2StateDeclaration {
  const repeated = [...(state.url ?? '').matchAll(/[:{?&](\w+)/g)].map(([, name]) => name).find(isRootParam);
  if (repeated) throw new Error(`${state.name} repeats the root parameter ${repeated}; its address would never match`);
  const target = { component: undefined as unknown as Type<unknown> };
  return {
    ...state,
    resolve: resolvables(resolve),
    ...(failsTo && {
      redirectTo: async (transition: Transition) => {
        const values = Object.keys(resolve).map(token => transition.injector().getAsync(token));
        return Promise.all(values).then(
          () => undefined,
          // After an outage the shopper is asked whether to try again.
          error => (isOutage(error) ? undefined : transition.router.stateService.target(failsTo, transition.params())),
        );
      },
    }),
    ...(load && {
      views: { [view]: target },
      fetchView: async () => {
        if (!target.component) [target.component] = await insist(() => Promise.all([load(), loadTexts(EnLanguage)]));
      },
    }),
  };
}

/**
 * Fetches the code of the screens that the step leads to. Only within a step that has started does the router see that
 * another has overtaken it, which its own `lazyLoad` doesn't wait for.
 */
export async function fetchScreens(transition: Transition): Promise<void> {
  await Promise.all(transition.entering().map(fetchScreen));
}

/** A screen whose code was fetched before opens within the tap that asks for it. */
export const fetchScreen = (state: Ng2StateDeclaration): Promise<void> | undefined => (state as Fetched).fetchView?.();

/** Values got before a state is entered. */
export const resolvables = (resolve: NonNullable<Screen['resolve']>) =>
  Object.entries(resolve).map(([token, get]) => ({
    token,
    deps: [Injector, Transition],
    resolveFn: (injector: Injector, t: Transition) => runInInjectionContext(injector, () => get(t.params())),
  }));
