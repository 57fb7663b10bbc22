import { quietly } from './quietly';

it.each([
  ['a failed request, without logging it', { statusCode: 500 }, 0],
  ['a closed dialog, without logging anything', undefined, 0],
  ['a TypeError, and logs it', new TypeError('Cannot read'), 1],
  ['an error of Angular, and logs it', new Error('NG0203'), 1],
])('quietly resolves with undefined after %s', async (_name, failure, told) => {
  const console = vi.spyOn(globalThis.console, 'error').mockReturnValue();
  expect(await quietly(Promise.reject(failure))).toBeUndefined();
  expect(console).toHaveBeenCalledTimes(told);
  console.mockRestore();
});
