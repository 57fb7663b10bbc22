import { Injector } from '@angular/core';
import { RawParams, RejectType, UIRouter, UrlParts } from '@uirouter/angular';
import { Address } from './address';

/** Old addresses and the new ones that they lead to; the query is carried over. */
const redirects = {
  '/sales': '/specials',
};

/** Parameter types that bear nonsense in an address, redirects, and the undoing of refused steps. */
export function configureRouter(router: UIRouter, injector: Injector): void {
  const { config, rules } = router.urlService;
  config.strictMode(false);
  config.type('json', {
    encode: (value: unknown) => (value == null ? value : JSON.stringify(value)) as string,
    decode: value => parsed(value),
    is: (value: unknown) => typeof value === 'object',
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

  for (const [from, to] of Object.entries(redirects)) {
    const target = router.urlMatcherFactory.compile(to);
    rules.when(from, (match: RawParams, url) => target.format(match) + query(url!));
  }
  rules.otherwise((_match, url) => '/' + query(url!));

  const address = injector.get(Address);
  router.transitionService.onSuccess({}, () => address.settle());
  router.transitionService.onError({}, transition => {
    const { type } = transition.error();
    if (transition.originalTransition().options().source !== 'url') return;
    if (type === RejectType.IGNORED) address.settle();
    if (type === RejectType.ABORTED || type === RejectType.ERROR) address.undo();
  });
}

function parsed(value: unknown): unknown {
  if (typeof value !== 'string') return value;
  try {
    return JSON.parse(value);
  } catch {
    return undefined;
  }
}

function query({ search = {} }: UrlParts): string {
  const all = new URLSearchParams(
    Object.entries(search).flatMap(([name, value]) => [value].flat().map(each => [name, String(each)])),
  ).toString();
  return all && '?' + all;
}
