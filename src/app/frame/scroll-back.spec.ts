import { scrollBack } from './scroll-back';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Creates a list that gets 1000 pixels longer every two seconds. */
function listed() {
  let top = 0;
  const list = {
    clientHeight: 800,
    scrollHeight: 800,
    style: {},
    get scrollTop() {
      return top;
    },
    set scrollTop(wanted: number) {
      top = Math.min(wanted, this.scrollHeight - this.clientHeight);
    },
  };
  setInterval(() => (list.scrollHeight += 1000), 2000);
  return list as unknown as HTMLElement;
}

it.each([
  ['until the wanted position is reached', 0, 5000],
  ['even if the shopper taps before the list can scroll', 100, 5000],
  ['but stops when the shopper taps later', 5000, 2000],
])('scrollBack goes on scrolling while the list is loading, %s', async (_, tappedAfter, place) => {
  const list = listed();
  scrollBack(list, 5000);
  await vi.advanceTimersByTimeAsync(tappedAfter);
  if (tappedAfter) dispatchEvent(new Event('pointerdown'));
  await vi.advanceTimersByTimeAsync(20_000);
  expect(list.scrollTop).toBe(place);
});
