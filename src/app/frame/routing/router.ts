import { ErrorHandler, Injector } from '@angular/core';
import {
  Ng2StateDeclaration,
  RawParams,
  RejectType,
  Rejection,
  Transition,
  UIRouter,
  UrlParts,
} from '@uirouter/angular';
import { Loading } from '../api/loading';
import { isOutage } from '../api/outage';
import type { RequestError } from '../api/types';
import { MDesign } from '../dialogs/m-design';
import { STATE_NAMES } from '../enums';
import { Address } from './address';
import { inLanguage, languagePrefix } from './language-path';
import { registerOnDemand } from './on-demand';
import { fetchScreens } from './screen';

/** Also hears at which address the error happened, which may not be the page's yet. */
interface LinkedErrors {
  handleError(error: unknown, wantedUrl?: string): void;
}

/** Old addresses and the new ones that they lead to; the query is carried over. */
const REDIRECTS = {
  '/sales': '/specials',
  '/about/branches': '/retailer/information',
  '/about/branches/:id': '/retailer/information/:id',
  '/about/:page': '/retailer/:page',
  '/my-shopping-lists': '/shop-lists',
  '/my-shopping-lists/:id': '/shop-lists/:id',
  '/retailer/info': '/about',
  '/retailer/policy': '/terms-and-conditions',
  '/retailer/contacts': '/retailer/contact-details',
  '/retailer/times': '/retailer/information',
  '/tags/:productTagId/products': '/product-tags/:productTagId/products',
  '/user-edit': '/account',
  '/user-edit/contact-us': '/retailer/contact-us',
  '/user-edit/premium-loyalty-club': '/premium-loyalty-club',
};

/** The screens, parameter types that bear nonsense in an address, redirects, and the undoing of refused steps. */
export function configureRouter(router: UIRouter, injector: Injector, states: readonly Ng2StateDeclaration[]): void {
  const { config, rules } = router.urlService;
  config.strictMode(false);
  router.stateService.defaultErrorHandler(() => undefined);
  config.type('json', {
    encode: (value: unknown) => (value == null ? value : JSON.stringify(value)) as string,
    decode: parsedRecord,
    is: (value: unknown) => value === undefined || typeof value === 'object',
    equals: (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b),
    pattern: /.*/,
  });
  config.type('int', {
    encode: String,
    decode: value => (/^\s*-?\d/.test(value) ? parseInt(value, 10) : undefined),
    is: (value: unknown) => Number.isInteger(value),
    equals: (a: unknown, b: unknown) => String(a) === String(b),
    pattern: /-?\d+/,
  });

  registerOnDemand(router, states, REDIRECTS, (from, to) => {
    const target = router.urlMatcherFactory.compile(languagePrefix + to);
    rules.when(languagePrefix + from, (match: RawParams, url) => target.format(match) + query(url!));
  });
  rules.otherwise((_match, url) => inLanguage('/' + query(url!)));

  // A screen's code may still have to come; at the start the page's placeholder shows.
  const showLoading = (transition: Transition) => {
    if (!transition.from().name) return;
    const done = injector.get(Loading).raise(null);
    transition.promise.then(done, done);
  };
  router.transitionService.onBefore({}, showLoading, { priority: 100 });

  const address = injector.get(Address);
  router.transitionService.onStart({}, () => address.arrived, { priority: 1001 });
  router.transitionService.onStart({}, fetchScreens, { priority: 1000 });
  // What a screen still notes in its address doesn't keep the shopper from leaving it.
  const isLate = (transition: Transition) => {
    const underway = router.globals.transition;
    const isNote = transition.to() === transition.from() && transition.options().location === 'replace';
    const isLeaving = !!underway && underway.success === undefined && underway.to() !== underway.from();
    return isNote && isLeaving ? Rejection.superseded().toPromise() : undefined;
  };
  router.transitionService.onBefore({}, isLate, { priority: 200 });

  router.transitionService.onSuccess({}, () => address.settle());
  // The router would write the address of the screen that shows over the entry of the refused one.
  router.urlRouter.update = () => undefined;
  router.transitionService.onError({}, transition => {
    const { type, detail } = transition.error();
    if (type === RejectType.IGNORED && transition.originalTransition().options().source === 'url') address.settle();
    // The shopper has gone on since, or the step hadn't begun.
    if (router.globals.transition !== transition) return;
    if (type === RejectType.ERROR) {
      const wanted = router.stateService.href(transition.to(), transition.params(), { absolute: true });
      injector.get<LinkedErrors>(ErrorHandler).handleError(detail, wanted);
      // Where nothing shows yet, there is no screen to stay on.
      const isFirst = !transition.from().name && transition.to().name !== STATE_NAMES.HOME;
      const leave = () => isFirst && void router.stateService.go(STATE_NAMES.HOME, {}, { location: 'replace' });
      if (isOutage(detail)) void askAgain(transition, detail, injector).then(again => again || leave());
      else leave();
    }
    if (type === RejectType.ABORTED || type === RejectType.ERROR) address.undo();
  });
}

/** What the screen needs couldn't be had: the shopper may try again. */
async function askAgain(transition: Transition, { status }: RequestError, injector: Injector): Promise<boolean> {
  const content = status ? 'Something went wrong' : 'No Internet connection';
  const again = await injector.get(MDesign).confirm({ content, ok: 'Retry' });
  if (again) void transition.router.stateService.go(transition.to().name!, transition.params());
  return again;
}

/** A record or a list of records; anything else that an address may hold counts as nothing. */
function parsedRecord(text: string): unknown {
  try {
    const value: unknown = JSON.parse(text);
    return [value].flat().every(each => each && typeof each === 'object') ? value : undefined;
  } catch {
    return undefined;
  }
}

function query({ search = {} }: UrlParts): string {
  const all = Object.entries(search).flatMap(([name, value]) => [value].flat().map(each => `${name}=${each ?? ''}`));
  return all.length ? '?' + all.join('&') : '';
}
