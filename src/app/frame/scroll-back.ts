/** What scrolls may still be filling up when the shopper comes back to it: so long it may take for more. */
const FILLS_UP_MS = 3000;

/** Scrolls to where the shopper was, as soon as there is so much of it, unless they use the page before or move on. */
export function scrollBack(element: HTMLElement, top: number): void {
  let end = performance.now() + FILLS_UP_MS;
  let reached = 0;
  let furthest = 0;
  // Nothing moves under the finger, however long the rest takes to come. A tap before there is any was "back" once more.
  const used = new AbortController();
  const use = () => void (reached && used.abort());
  for (const sign of ['pointerdown', 'keydown']) addEventListener(sign, use, { capture: true, signal: used.signal });
  const step = () => {
    const { scrollTop, scrollHeight, clientHeight } = element;
    // What it leaves out after all makes it shorter, and moves the shopper up to its end.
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
  // Else the browser moves along with what comes in above, which looks as if the shopper scrolled.
  element.style.overflowAnchor = 'none';
  requestAnimationFrame(step);
}
