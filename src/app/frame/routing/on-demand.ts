import { Ng2StateDeclaration, UIRouter, UrlParts } from '@uirouter/angular';
import { languageOf, languagePrefix } from './language-path';

/**
 * Registers each screen once somebody asks for it by name, or for an address that begins like its own. To compile and
 * sort the addresses of all of them takes a phone longer than to draw the first screen. `redirects` leads from old
 * addresses to new ones.
 *
 * It reaches into the router, whose version is pinned for that reason: with another, see that the browser tests of
 * routing pass.
 */
export function registerOnDemand(
  { stateRegistry, urlService }: UIRouter,
  states: readonly Ng2StateDeclaration[],
  redirects: Readonly<Record<string, string>>,
  redirect: (from: string, to: string) => void,
): void {
  const waiting = new Map(states.map(state => [state.name!, state]));
  const urls = new Map(states.map(({ name, url = '' }) => [name!, url.replace(languagePrefix, '')]));
  const startFor = (name: string): string | undefined =>
    name ? (startFor(parentOf(name)) ?? startOf(urls.get(name))) : undefined;
  const waitingRedirects = new Map(Object.entries(redirects));

  let isRegistering = false;
  const register = (name: string) => {
    const state = waiting.get(name);
    if (!state) return;
    waiting.delete(name);
    register(parentOf(name));
    isRegistering = true;
    // Every link on the page would look for its address again, which it has found on demand.
    const listeners = stateRegistry.listeners.splice(0);
    stateRegistry.register(state);
    stateRegistry.listeners.push(...listeners);
    isRegistering = false;
  };

  const { matcher } = stateRegistry;
  const find = matcher.find.bind(matcher);
  matcher.find = (stateOrName, base, matchGlob) => {
    if (typeof stateOrName === 'string') {
      register(matcher.isRelative(stateOrName) ? matcher.resolvePath(stateOrName, base!) : stateOrName);
    }
    return find(stateOrName, base, matchGlob);
  };

  const get = stateRegistry.get.bind(stateRegistry) as (...args: unknown[]) => never;
  stateRegistry.get = (...args: unknown[]) => {
    // The router itself lists the screens at each new one.
    if (!args.length && !isRegistering) for (const name of waiting.keys()) register(name);
    return get(...args);
  };

  const match = urlService.match.bind(urlService);
  urlService.match = (url: UrlParts) => {
    const path = url.path || '/';
    const start = startOf(path.slice(languagePrefix && languageOf(path) ? path.indexOf('/', 1) : 0));
    for (const [from, to] of waitingRedirects) {
      if (startOf(from) === start && waitingRedirects.delete(from)) redirect(from, to);
    }
    for (const name of waiting.keys()) if (startFor(name) === start) register(name);
    return match(url);
  };
}

const parentOf = (name: string) => name.slice(0, Math.max(name.lastIndexOf('.'), 0));

/** The first part of a path; nothing for an address that adds only parameters. */
const startOf = (url = '') => /^\/([^/?{]*)/.exec(url)?.[1];
