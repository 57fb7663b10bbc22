export default {
  test: {
    // Each test file has modules and a clock of its own: what one leaves running changes nothing in the next.
    isolate: true,
    // What is logged goes straight to the console: a line that a test writes at its very end would fail the whole run.
    disableConsoleIntercept: true,
    // Machines that run the tests may be busy.
    testTimeout: 30_000,
    hookTimeout: 30_000,
  },
};
