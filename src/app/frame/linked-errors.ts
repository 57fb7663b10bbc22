/**
 * The app's error handler. If a screen fails to open, it also gets the URL of that screen, because the page may still
 * have another URL.
 */
export interface LinkedErrors {
  handleError(error: unknown, wantedUrl?: string): void;
}
