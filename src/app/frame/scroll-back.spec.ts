import { scrollBack } from './scroll-back';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A list of which more comes every two seconds. */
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
  ['however long that takes to come', 0, 5000],
  ['though they have pressed "back" twice', 100, 5000],
  ['but not under the finger of who goes on before', 5000, 2000],
])('who comes back to a long list finds their place, %s', async (_, tappedAfter, place) => {
  const list = listed();
  scrollBack(list, 5000);
  await vi.advanceTimersByTimeAsync(tappedAfter);
  if (tappedAfter) dispatchEvent(new Event('pointerdown'));
  await vi.advanceTimersByTimeAsync(20_000);
  expect(list.scrollTop).toBe(place);
});
