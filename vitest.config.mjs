/** What is logged goes straight to the console: a line that a test writes at its very end would fail the whole run. */
export default { test: { disableConsoleIntercept: true } };
