import { quietly } from './quietly';

it.each([
  ['ignores a failed request', { statusCode: 500 }, 0],
  ['ignores a closed dialog', undefined, 0],
  ['logs a TypeError', new TypeError('Cannot read'), 1],
  ['logs an error of Angular', new Error('NG0203'), 1],
])('quietly() %s', async (_name, failure, told) => {
  const console = vi.spyOn(globalThis.console, 'error').mockReturnValue();
  expect(await quietly(Promise.reject(failure))).toBeUndefined();
  expect(console).toHaveBeenCalledTimes(told);
  console.mockRestore();
});
