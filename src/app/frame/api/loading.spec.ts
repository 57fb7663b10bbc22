import { Location } from '@angular/common';
import { TestBed } from '@angular/core/testing';
import { Loading } from './loading';

beforeEach(() => {
  vi.useFakeTimers();
  // Test files share their page: another may have left its indicator there.
  document.body.replaceChildren();
});
afterEach(() => void vi.useRealTimers());

it('shows an element while it loads, and the page its own indicator', () => {
  const loading = TestBed.inject(Loading);
  const list = document.createElement('div');
  const done = [loading.raise(list), loading.raise({ element: list, activeClass: 'busy' }), loading.raise(undefined)];
  vi.runAllTimers();
  expect([list.style.display, list.className]).toEqual(['block', 'busy']);
  expect(document.querySelector('loader.shown')).toBeTruthy();
  expect(document.body.classList).toContain('has-loading');
  for (const end of done) end();
  vi.runAllTimers();
  expect([list.style.display, list.className]).toEqual(['block', '']);
  expect(document.querySelector('loader.shown')).toBeNull();
  expect(document.body.classList).not.toContain('has-loading');
});

it('counts each screen apart, and hides nothing that loads again by then', () => {
  const loading = TestBed.inject(Loading);
  const list = document.createElement('div');
  const location = TestBed.inject(Location);
  loading.hideLoadingAfter = 100;
  location.go('/cart?sort=1');
  const done = loading.raise(list);
  location.go('/home');
  loading.raise(list);
  expect([loading.getCount(list), loading.getCount(list, '/cart')]).toEqual([1, 1]);
  done();
  expect([loading.getCount(list), loading.getCount(list, '/cart')]).toEqual([1, 0]);
  loading.counter(list, 1, { path: '/cart' });
  vi.runAllTimers();
  expect(list.style.display).toBe('block');
});

it('tells what a press waits for from what loads by itself', () => {
  const loading = TestBed.inject(Loading);
  const button = document.body.appendChild(document.createElement('button'));
  const isAwaited = () => [button, document.body].map(each => each.classList.contains('awaited'));
  button.click();
  const first = loading.raise(null);
  vi.runAllTimers();
  const other = loading.raise(null);
  expect(isAwaited()).toEqual([true, true]);
  first();
  // What the answer leads to is for the press, too.
  const second = loading.raise(null);
  expect(isAwaited()).toEqual([true, true]);
  second();
  expect(isAwaited()).toEqual([false, false]);
  other();
});
