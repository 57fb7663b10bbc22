/** Browsers count taps as one double tap for so long. */
const DOUBLE_TAP_MS = 500;

/**
 * To be called when something opens, closes or changes under the finger: the second of two quick taps would otherwise
 * press what is there now, or the same once more. Ends with the next first tap.
 */
export function stopSecondTap(): void {
  const until = performance.now() + DOUBLE_TAP_MS;
  const stop = (event: MouseEvent) => {
    // A busy phone may hear of the second tap later than that.
    if (event.detail === 1 || event.timeStamp > until) {
      return document.removeEventListener('click', stop, { capture: true });
    }
    // Keys click too, with 0.
    if (!event.detail) return;
    event.preventDefault();
    event.stopPropagation();
  };
  document.addEventListener('click', stop, { capture: true });
}
