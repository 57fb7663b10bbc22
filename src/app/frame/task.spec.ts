import { task } from './task';

it.each([
  ['a refused request', { statusCode: 500 }, 0],
  ['a TypeError, which is logged', new TypeError('Cannot read'), 1],
])('after %s, a task has failed and is no longer running', async (_name, failure, told) => {
  const console = vi.spyOn(globalThis.console, 'error').mockReturnValue();
  const save = task(() => Promise.reject(failure));
  const done = save();
  expect([save.isRunning, save.hasFailed]).toEqual([true, false]);
  await done;
  expect([save.isRunning, save.hasFailed]).toEqual([false, true]);
  expect(console).toHaveBeenCalledTimes(told);
  console.mockRestore();
});
