import { TestBed } from '@angular/core/testing';
import { UIRouter, provideUIRouter } from '@uirouter/angular';
import { registerOnDemand } from './on-demand';

const STATES = [
  { name: 'app', abstract: true, url: '?token' },
  { name: 'app.home', url: '/' },
  { name: 'app.cart', url: '/cart' },
  { name: 'app.cart.checkout', url: '/checkout' },
  { name: 'app.cart.checkout.times', url: '/times/{method:int}' },
  { name: 'app.cart-help', url: '/cart-help' },
  { name: 'app.shop-list', url: '/shop-lists/{id:int}' },
];

function setUp() {
  const redirects: string[] = [];
  const config = (router: UIRouter) => {
    router.urlService.config.strictMode(false);
    registerOnDemand(router, STATES, { '/lists/:id': '/shop-lists/:id', '/basket': '/cart' }, (from, to) => {
      redirects.push(from);
      router.urlService.rules.when(from, to);
    });
  };
  TestBed.configureTestingModule({ providers: [provideUIRouter({ config, deferIntercept: true })] });
  const router = TestBed.inject(UIRouter);
  const known = () => Object.keys((router.stateRegistry as unknown as { states: object }).states).filter(Boolean);
  const find = (path: string) => {
    const rule = router.urlService.match({ path, search: {}, hash: '' })?.rule as { state?: { name: string } } | null;
    return rule?.state?.name ?? rule?.constructor.name;
  };
  return { router, known, find, redirects };
}

it.each([
  ['/', 'app.home', ['app', 'app.home']],
  ['/cart/', 'app.cart', ['app', 'app.cart', 'app.cart.checkout', 'app.cart.checkout.times']],
  ['/cart/checkout/times/2', 'app.cart.checkout.times', undefined],
  ['/cart-help', 'app.cart-help', ['app', 'app.cart-help']],
  ['/nowhere', undefined, []],
])('finds the screen at %s, and registers no others than those around it', (path, screen, registered) => {
  const { find, known } = setUp();
  expect(find(path)).toBe(screen);
  if (registered) expect(known().sort()).toEqual(registered);
});

it('follows an old address, and links to a screen that nobody opened yet', () => {
  const { router, find, known, redirects } = setUp();
  expect(router.stateService.href('app.shop-list', { id: 7 })).toBe('/shop-lists/7');
  expect(known()).toEqual(['app', 'app.shop-list']);
  expect(find('/lists/7')).toBeDefined();
  expect(redirects).toEqual(['/lists/:id']);
  expect(router.stateRegistry.get('app.unknown')).toBeNull();
  expect(router.stateRegistry.get()).toHaveLength(STATES.length + 1);
});
