/** How long to wait for more content after the element has last become longer. */
const FILLS_UP_MS = 3000;

/**
 * Scrolls to the position at which the shopper left the element. While its content is still loading, scrolls as far as
 * possible and waits for more. Stops when the shopper taps, presses a key or scrolls.
 */
export function scrollBack(element: HTMLElement, top: number): void {
  let end = performance.now() + FILLS_UP_MS;
  let reached = 0;
  let furthest = 0;
  // A tap stops the scrolling, so that nothing moves under the finger. But as long as nothing has been scrolled, taps
  // are ignored. They are usually a second tap on "back".
  const used = new AbortController();
  const use = () => void (reached && used.abort());
  for (const sign of ['pointerdown', 'keydown']) addEventListener(sign, use, { capture: true, signal: used.signal });
  const step = () => {
    const { scrollTop, scrollHeight, clientHeight } = element;
    // When the content gets shorter, the browser scrolls up to its end. That doesn't count as scrolling by the shopper.
    const isAtEnd = scrollTop < reached && scrollTop + clientHeight >= scrollHeight - 1;
    const isOver = used.signal.aborted || (Math.abs(scrollTop - reached) > 1 && !isAtEnd);
    if (!isOver) {
      element.scrollTop = top;
      reached = element.scrollTop;
      if (reached > furthest) end = performance.now() + FILLS_UP_MS;
      furthest = Math.max(furthest, reached);
      if (reached < top - 1 && performance.now() < end) return void requestAnimationFrame(step);
    }
    element.style.overflowAnchor = '';
    used.abort();
  };
  // Keeps the browser from scrolling when content is added above, which would look like scrolling by the shopper.
  element.style.overflowAnchor = 'none';
  requestAnimationFrame(step);
}
