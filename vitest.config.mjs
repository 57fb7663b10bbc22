export default {
  test: {
    // What is logged goes straight to the console: a line that a test writes at its very end would fail the whole run.
    disableConsoleIntercept: true,
    // Machines that run the tests may be busy.
    testTimeout: 30_000,
    hookTimeout: 30_000,
  },
};
