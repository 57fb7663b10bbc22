import { task } from './task';

it.each([
  ['a refused request', { statusCode: 500 }, 0],
  ['an error in the code', new TypeError('Cannot read'), 1],
])('a task is marked as failed after %s', async (_name, failure, told) => {
  const console = vi.spyOn(globalThis.console, 'error').mockReturnValue();
  const save = task(() => Promise.reject(failure));
  const done = save();
  expect([save.isRunning, save.hasFailed]).toEqual([true, false]);
  await done;
  expect([save.isRunning, save.hasFailed]).toEqual([false, true]);
  expect(console).toHaveBeenCalledTimes(told);
  console.mockRestore();
});
