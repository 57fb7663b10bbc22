import { setLiveAlert } from './live-alert';

it.each([
  ['Found X results', 12, 'Found 12 results'],
  ['Pepsi MAX was added', undefined, 'Pepsi MAX was added'],
])('lets a screen reader say a text, with the value instead of “X”: "%s", %s', (text, value, heard) => {
  setLiveAlert(text, value, true);
  expect(document.querySelector('[role=alert]')!.textContent).toBe(heard);
});
