/**
 * The app's error handler also takes the URL of the screen that failed to open. The page may still have another URL.
 */
export interface LinkedErrors {
  handleError(error: unknown, wantedUrl?: string): void;
}
