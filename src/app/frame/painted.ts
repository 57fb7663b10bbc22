/** Resolves when the browser has painted all changes that were made before the call. */
export const nextPaint = (): Promise<void> =>
  new Promise(resolve => {
    // While the page is hidden, the browser paints no frames. Then this timer resolves the promise.
    const late = setTimeout(resolve, 100);
    requestAnimationFrame(() => {
      clearTimeout(late);
      setTimeout(resolve);
    });
  });
