/**
 * Opens an empty window. Returns undefined if the browser opens none. Some browsers have only one window, such as those
 * inside a messenger. There, `window.open` returns this window, and loads the URL in it. So never pass a URL, because the
 * new page would replace the shop.
 */
export function openEmptyWindow(features: string): Window | undefined {
  const opened = window.open('', '_blank', features);
  return opened && opened !== window.top ? opened : undefined;
}
