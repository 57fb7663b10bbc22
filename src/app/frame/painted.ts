/** Settles when the screen shows what has changed so far. */
export const painted = (): Promise<void> =>
  new Promise(resolve => {
    // No frame comes while the page is out of sight.
    const late = setTimeout(resolve, 100);
    requestAnimationFrame(() => {
      clearTimeout(late);
      setTimeout(resolve);
    });
  });
