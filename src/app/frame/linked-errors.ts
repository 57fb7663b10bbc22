/** The app's error handler also hears at which address an error happened, which may not be the page's yet. */
export interface LinkedErrors {
  handleError(error: unknown, wantedUrl?: string): void;
}
