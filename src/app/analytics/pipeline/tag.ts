import { loadScript } from '../../frame/load-script';

declare global {
  /** The queue from which the tag manager reads events. They can be added before its script has loaded. */
  var dataLayer: unknown[] | undefined;
  /** The page's function for commands to its analytics tag. */
  var gtag: ((command: string, ...details: unknown[]) => void) | undefined;
}

/** Adds entries to the tag manager's queue. Creates the queue if the page has none. */
export const enqueue = (...entries: unknown[]): void => void (globalThis.dataLayer ??= []).push(...entries);

/** Makes the tag manager forget the values of all earlier entries. */
export function resetTagManager(): void {
  enqueue(function (this: { reset(): void }) {
    this.reset();
  });
}

/**
 * Loads the tag manager's script with the retailer's container. Does nothing if the build has no URL for the script.
 */
export async function loadContainer(id: string): Promise<void> {
  if (!qv.tagManager) return;
  enqueue({ 'gtm.start': Date.now(), event: 'gtm.js' });
  await loadScript(`${qv.tagManager}?id=${encodeURIComponent(id)}`);
}
