import { loadScript } from '../../frame/load-script';

declare global {
  /** The page's tag queue: what is appended is read by the tag manager, now or once its script has loaded. */
  var dataLayer: unknown[] | undefined;
  /** The page's tag function. */
  var gtag: ((command: string, ...details: unknown[]) => void) | undefined;
}

/** Appends to the tag queue, which not every page has. */
export const enqueue = (...entries: unknown[]): void => void (globalThis.dataLayer ??= []).push(...entries);

/** Makes the tag manager forget all that it has read. */
export function resetModel(): void {
  enqueue(function (this: { reset(): void }) {
    this.reset();
  });
}

/** Brings the retailer's container into the page, where the build knows the tag manager's script. */
export async function loadContainer(id: string): Promise<void> {
  if (!qv.tagManager) return;
  enqueue({ 'gtm.start': Date.now(), event: 'gtm.js' });
  await loadScript(`${qv.tagManager}?id=${encodeURIComponent(id)}`);
}
