/** What a browser asks to close is at the top: a phone's "back", or Escape. */
interface CloseWatcher extends EventTarget {
  destroy(): void;
}

/**
 * For what lies above a screen: a phone's "back" closes it where the browser reports that. Without it "back" would leave a
 * shop that has just been opened. Answers how to stop listening.
 */
export function onCloseRequest(close: () => void): () => void {
  const { CloseWatcher } = window as { CloseWatcher?: new () => CloseWatcher };
  const requests = CloseWatcher && new CloseWatcher();
  requests?.addEventListener('close', close);
  return () => requests?.destroy();
}
