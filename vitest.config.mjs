export default {
  test: {
    // Runs each test file with its own modules and clock, so that timers or requests that one file leaves behind don't
    // affect the next.
    isolate: true,
    // Prints logs directly. If Vitest intercepted them, a line that a test writes at its very end would fail the whole
    // run.
    disableConsoleIntercept: true,
    // The timeouts are long, because the machines that run the tests may be busy.
    testTimeout: 30_000,
    hookTimeout: 30_000,
  },
};
