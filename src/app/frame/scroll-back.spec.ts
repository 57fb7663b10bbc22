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
  ['scrolls until it is where the shopper left it', 0, 5000],
  ['scrolls even if the shopper has tapped before it could scroll', 100, 5000],
  ['stops scrolling when the shopper taps', 5000, 2000],
])('after “back”, a list that is still loading %s', async (_, tappedAfter, place) => {
  const list = listed();
  scrollBack(list, 5000);
  await vi.advanceTimersByTimeAsync(tappedAfter);
  if (tappedAfter) dispatchEvent(new Event('pointerdown'));
  await vi.advanceTimersByTimeAsync(20_000);
  expect(list.scrollTop).toBe(place);
});
