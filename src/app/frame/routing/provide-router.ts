import { HashLocationStrategy, LocationStrategy, PathLocationStrategy } from '@angular/common';
import { EnvironmentProviders, Injector, Provider, inject, provideAppInitializer } from '@angular/core';
import {
  BaseLocationServices,
  BrowserLocationConfig,
  NATIVE_INJECTOR_TOKEN,
  Ng2ViewConfig,
  Resolvable,
  UIRouter,
  UIView,
  _UIROUTER_SERVICE_PROVIDERS,
  ng2ViewsBuilder,
  parseUrl,
  services,
  servicesPlugin,
} from '@uirouter/angular';
import { NEVER } from 'rxjs';
import { useHash } from './address';

type Configure = (router: UIRouter, injector: Injector) => void;

/**
 * The router, as `provideUIRouter` makes it, less what no screen here has any use for: modules that bring screens of
 * their own, and streams of steps. Those would weigh 2 KB of the first load.
 */
export function provideRouter(configure: Configure): (Provider | EnvironmentProviders)[] {
  return [
    // Its own hooks come before everybody else's.
    provideAppInitializer(() => void inject(UIRouter)),
    { provide: LocationStrategy, useClass: useHash ? HashLocationStrategy : PathLocationStrategy },
    { provide: UIRouter, useFactory: () => createRouter(inject(LocationStrategy), inject(Injector), configure) },
    {
      provide: UIView.PARENT_INJECT,
      useFactory: () => ({ fqn: null, context: inject(UIRouter).stateRegistry.root() }),
    },
    _UIROUTER_SERVICE_PROVIDERS,
  ];
}

function createRouter(strategy: LocationStrategy, injector: Injector, configure: Configure): UIRouter {
  const router = new UIRouter();
  router.plugin(servicesPlugin);
  services.$injector!.get = injector.get.bind(injector);
  router.locationService = new Locations(router, strategy);
  const config = new BrowserLocationConfig(router, !useHash);
  config.baseHref = () => strategy.getBaseHref();
  router.locationConfig = config;
  // Links look for their address again when this tells of new screens; `registerOnDemand` has them found at once.
  Object.assign(router.globals, { states$: NEVER });

  const { stateRegistry, urlMatcherFactory, viewService } = router;
  viewService._pluginapi._viewConfigFactory('ng2', (path, view) => new Ng2ViewConfig(path, view));
  stateRegistry.decorator('views', ng2ViewsBuilder);
  stateRegistry.root().resolvables.push(Resolvable.fromData(NATIVE_INJECTOR_TOKEN, injector));
  urlMatcherFactory.$get();
  configure(router, injector);
  return router;
}

/** Where the router reads and writes the address. */
class Locations extends BaseLocationServices {
  constructor(
    router: UIRouter,
    private readonly strategy: LocationStrategy,
  ) {
    super(router, true);
    strategy.onPopState(event => event.type !== 'hashchange' && this._listener(event));
  }

  protected override _get(): string {
    return this.strategy.path(true).replace(this.strategy.getBaseHref().replace(/\/$/, ''), '');
  }

  protected override _set(state: unknown, title: string, url: string, replace: boolean): void {
    const { path, search, hash } = parseUrl(url);
    const end = hash && `#${hash}`;
    const [ownPath, query] = search ? [path, search + end] : [path + end, search];
    this.strategy[replace ? 'replaceState' : 'pushState'](state, title, ownPath, query);
  }
}
