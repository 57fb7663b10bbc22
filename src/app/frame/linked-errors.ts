/**
 * The app's error handler. If a screen or a dialog fails to open, `wantedUrl` is the URL that leads there. The page may
 * still have another URL.
 */
export interface LinkedErrors {
  handleError(error: unknown, wantedUrl?: string): void;
}
