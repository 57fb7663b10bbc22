import { quietly } from './quietly';

it.each([
  ['failed request: not logged', { statusCode: 500 }, 0],
  ['closed dialog: not logged', undefined, 0],
  ['TypeError: logged', new TypeError('Cannot read'), 1],
  ['error of Angular: logged', new Error('NG0203'), 1],
])('quietly() ignores failures, but logs those that are faults in the code (%s)', async (_name, failure, told) => {
  const console = vi.spyOn(globalThis.console, 'error').mockReturnValue();
  expect(await quietly(Promise.reject(failure))).toBeUndefined();
  expect(console).toHaveBeenCalledTimes(told);
  console.mockRestore();
});
