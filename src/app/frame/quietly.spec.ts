import { quietly } from './quietly';

it.each([
  ['a failure of which the shopper knows', { statusCode: 500 }, 0],
  ['a dialog closed without an answer', undefined, 0],
  ['a fault in the code, which the console tells,', new TypeError('Cannot read'), 1],
  ['one that Angular found', new Error('NG0203'), 1],
])('%s stops nobody', async (_name, failure, told) => {
  const console = vi.spyOn(globalThis.console, 'error').mockReturnValue();
  expect(await quietly(Promise.reject(failure))).toBeUndefined();
  expect(console).toHaveBeenCalledTimes(told);
  console.mockRestore();
});
