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
import type { LinkedErrors } from '../linked-errors';
import { Address } from './address';
import { inLanguage, languagePrefix } from './language-path';
import { registerOnDemand } from './on-demand';
import { fetchScreens } from './screen';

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
  const { globals, stateService, transitionService } = router;
  const errors = injector.get<LinkedErrors>(ErrorHandler);
  // Steps that didn't succeed are dealt with below; a screen that can't be drawn after one that did is told here only.
  const refusals = new WeakSet<Rejection>();
  stateService.defaultErrorHandler((error: Rejection) => {
    if (error.type === RejectType.ERROR && !refusals.has(error)) errors.handleError(error.detail);
  });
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
  transitionService.onBefore({}, showLoading, { priority: 100 });

  const address = injector.get(Address);
  transitionService.onStart({}, () => address.arrived, { priority: 1001 });
  transitionService.onStart({}, fetchScreens, { priority: 1000 });
  // What a screen still notes in its address doesn't keep the shopper from leaving it.
  const isLate = (transition: Transition) => {
    const underway = globals.transition;
    const isNote = transition.to() === transition.from() && transition.options().location === 'replace';
    const isLeaving = !!underway && underway.success === undefined && underway.to() !== underway.from();
    if (!isNote || !isLeaving) return;
    // What it takes out of the address would go along to the next screen: it is taken out there.
    const before = transition.params('from');
    const gone = Object.entries(transition.paramsChanged()).filter(([, value]) => value == null);
    const takeOut = () => {
      const left = gone.filter(([name]) => globals.params[name] === before[name]);
      if (left.length) void stateService.go('.', Object.fromEntries(left), { location: 'replace' });
    };
    underway.promise.then(takeOut, takeOut);
    return Rejection.superseded().toPromise();
  };
  transitionService.onBefore({}, isLate, { priority: 200 });
  // Who wants the screen that shows no longer wants another. The router would abort the step to that one, and then
  // take it for underway until its code has come: asked for again, it wouldn't open.
  const stay = (transition: Transition) => {
    const isHere = transition.to() === transition.from() && !Object.keys(transition.paramsChanged()).length;
    if (isHere && !transition.entering().length) globals.transition = undefined!;
  };
  transitionService.onBefore({}, stay, { priority: -1000 });
  // Nor does who goes back or forth in the history; the router begins no step to an entry of the screen that shows.
  const sync = router.urlService.sync.bind(router.urlService);
  router.urlService.sync = (event?: Event) => {
    const isByShopper = event?.type === 'popstate';
    if (isByShopper) globals.transition = undefined!;
    sync(event);
    if (isByShopper && !globals.transition) address.settle();
  };

  transitionService.onSuccess({}, () => address.settle());
  // The router would write the address of the screen that shows over the entry of the refused one.
  router.urlRouter.update = () => undefined;
  transitionService.onError({}, transition => {
    const refusal = transition.error() as Rejection;
    const { type, detail } = refusal;
    refusals.add(refusal);
    // The shopper has gone on since, or the step hadn't begun.
    if (globals.transition !== transition) return;
    if (type === RejectType.ERROR) {
      const wanted = stateService.href(transition.to(), transition.params(), { absolute: true });
      errors.handleError(detail, wanted);
      // Where nothing shows yet, there is no screen to stay on.
      const isFirst = !transition.from().name && transition.to().name !== STATE_NAMES.HOME;
      const leave = () => isFirst && void stateService.go(STATE_NAMES.HOME, {}, { location: 'replace' });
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
