import { ApplicationRef, type Injector } from '@angular/core';
import { Ng2StateDeclaration, RawParams, Transition, UIRouter, UrlParts } from '@uirouter/angular';
import { Loading } from '../api/loading';
import { Presses } from '../api/presses';
import { Address } from './address';
import { handleFailedTransitions } from './failed-steps';
import { withLanguage, languagePrefix } from './language-path';
import { preferLatestNavigation } from './latest-wish';
import { keepShopInUrl } from './named-shop';
import { fetchScreens } from './screen';

/** Old URLs, and the URLs to which they redirect. The query is kept. */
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

/** Registers the screens and redirects, and what has to happen whenever another screen opens. */
export function configureRouter(router: UIRouter, injector: Injector, states: readonly Ng2StateDeclaration[]): void {
  const { config, rules } = router.urlService;
  config.strictMode(false);
  config.type('json', {
    encode: (value: unknown) => (value == null ? value : JSON.stringify(value)) as string,
    decode: parseRecord,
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

  for (const [from, to] of Object.entries(REDIRECTS)) {
    const target = router.urlMatcherFactory.compile(languagePrefix + to);
    rules.when(languagePrefix + from, (match: RawParams, url) => target.format(match) + formatQuery(url!));
  }
  for (const state of states) router.stateRegistry.register(state);
  rules.otherwise((_match, url) => withLanguage('/' + formatQuery(url!)));

  const { transitionService } = router;
  const address = injector.get(Address);
  // Shows the loading indicator, as the screen's code may have to be loaded. At the start, the page has a placeholder
  // instead.
  const showLoading = (transition: Transition) => {
    if (!transition.from().name) return;
    const done = injector.get(Loading).showLoading(null);
    transition.promise.then(done, done);
  };
  transitionService.onBefore({}, showLoading, { priority: 100 });
  transitionService.onStart({}, () => address.arrived, { priority: 1001 });
  transitionService.onStart({}, fetchScreens, { priority: 1000 });
  transitionService.onSuccess({}, transition => {
    address.markEntryVisible();
    if (transition.entering().length) injector.get(Presses).forgetTap();
    if (transition.options().location === 'replace' && transition.to() !== transition.from())
      address.skipRepeatedEntry();
    // Updates the screen at once. Otherwise, the browser might paint it before Angular has filled in everything.
    if (transition.entering().length) injector.get(ApplicationRef).tick();
  });
  keepShopInUrl(transitionService, injector);
  preferLatestNavigation(router, address);
  handleFailedTransitions(router, address, injector);
}

/** Parses an object or a list of objects from a URL. Returns undefined for everything else. */
function parseRecord(text: string): unknown {
  try {
    const value: unknown = JSON.parse(text);
    return [value].flat().every(each => each && typeof each === 'object' && !Array.isArray(each)) ? value : undefined;
  } catch {
    return undefined;
  }
}

function formatQuery({ search = {} }: UrlParts): string {
  const all = Object.entries(search).flatMap(([name, value]) => [value].flat().map(each => `${name}=${each ?? ''}`));
  return all.length ? '?' + all.join('&') : '';
}
