import { quietly } from './quietly';

it.each([
  ['a failed request', { statusCode: 500 }, 0],
  ['a closed dialog', undefined, 0],
  ['a TypeError', new TypeError('Cannot read'), 1],
  ['an error of Angular', new Error('NG0203'), 1],
])('quietly resolves with undefined, and logs only faults in the code (after %s)', async (_name, failure, told) => {
  const console = vi.spyOn(globalThis.console, 'error').mockReturnValue();
  expect(await quietly(Promise.reject(failure))).toBeUndefined();
  expect(console).toHaveBeenCalledTimes(told);
  console.mockRestore();
});
