import { Location } from '@angular/common';
import { TestBed } from '@angular/core/testing';
import { Loading } from './loading';

beforeEach(() => {
  vi.useFakeTimers();
  // All test files use the same page, so another one may have left its loading indicator there.
  document.body.replaceChildren();
});
afterEach(() => void vi.useRealTimers());

it('shows the page’s loading indicator if the caller doesn’t pass another one', () => {
  const loading = TestBed.inject(Loading);
  const list = document.createElement('div');
  const done = [
    loading.showLoading(list),
    loading.showLoading({ element: list, activeClass: 'busy' }),
    loading.showLoading(undefined),
  ];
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

it('keeps a loading indicator visible if a new request begins right after the last one has ended', () => {
  const loading = TestBed.inject(Loading);
  const list = document.createElement('div');
  const location = TestBed.inject(Location);
  loading.hideLoadingAfter = 100;
  location.go('/cart?sort=1');
  const done = loading.showLoading(list);
  location.go('/home');
  loading.showLoading(list);
  expect([loading.getCount(list), loading.getCount(list, '/cart')]).toEqual([1, 1]);
  done();
  expect([loading.getCount(list), loading.getCount(list, '/cart')]).toEqual([1, 0]);
  loading.counter(list, 1, { path: '/cart' });
  vi.runAllTimers();
  expect(list.style.display).toBe('block');
});

it('marks a tapped button as waiting until the requests caused by the tap have ended', () => {
  const loading = TestBed.inject(Loading);
  const button = document.body.appendChild(document.createElement('button'));
  const isAwaited = () => [button, document.body].map(each => each.classList.contains('awaited'));
  button.click();
  const first = loading.showLoading(null);
  vi.runAllTimers();
  const other = loading.showLoading(null);
  expect(isAwaited()).toEqual([true, true]);
  first();
  // A request that begins right after the response counts as caused by the tap, too.
  const second = loading.showLoading(null);
  expect(isAwaited()).toEqual([true, true]);
  second();
  expect(isAwaited()).toEqual([false, false]);
  other();
});
