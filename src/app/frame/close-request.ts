/** The browser's `CloseWatcher`. It emits "close" when the shopper presses Escape or a phone's "back" button. */
interface CloseWatcher extends EventTarget {
  destroy(): void;
}

/**
 * Calls `close` when the shopper presses Escape or a phone's "back" button while a dialog or panel covers the screen.
 * In browsers without `CloseWatcher`, `close` is never called, and "back" may leave the shop. Returns a function that
 * stops listening.
 */
export function onCloseRequest(close: () => void): () => void {
  const { CloseWatcher } = window as { CloseWatcher?: new () => CloseWatcher };
  const requests = CloseWatcher && new CloseWatcher();
  requests?.addEventListener('close', close);
  return () => requests?.destroy();
}
