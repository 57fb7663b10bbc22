import { setLiveAlert } from './live-alert';

it.each([
  ['Found X results', 12, 'Found 12 results'],
  ['Pepsi MAX was added', undefined, 'Pepsi MAX was added'],
])('for the text "%s" and the value %s, a screen reader says "%s"', (text, value, heard) => {
  vi.useFakeTimers();
  setLiveAlert(text, value, true);
  expect(document.querySelector('[role=alert]')!.textContent).toBe(heard);
  vi.advanceTimersByTime(10_000);
  expect(document.querySelector('[role=alert]')).toBeNull();
  vi.useRealTimers();
});
