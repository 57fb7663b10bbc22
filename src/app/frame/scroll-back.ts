/** What scrolls may still be filling up when the shopper comes back to it: so long it may take for more. */
const FILLS_UP_MS = 3000;

/** Scrolls to where the shopper was, as soon as there is so much of it, unless they scroll themselves or move on. */
export function scrollBack(element: HTMLElement, top: number): void {
  let end = performance.now() + FILLS_UP_MS;
  let reached = 0;
  let furthest = 0;
  const step = () => {
    const { scrollTop, scrollHeight, clientHeight } = element;
    // What it leaves out after all makes it shorter, and moves the shopper up to its end.
    const isAtEnd = scrollTop < reached && scrollTop + clientHeight >= scrollHeight - 1;
    const isOver = Math.abs(scrollTop - reached) > 1 && !isAtEnd;
    if (!isOver) {
      element.scrollTop = top;
      reached = element.scrollTop;
      if (reached > furthest) end = performance.now() + FILLS_UP_MS;
      furthest = Math.max(furthest, reached);
      if (reached < top - 1 && performance.now() < end) return void requestAnimationFrame(step);
    }
    element.style.overflowAnchor = '';
  };
  // Else the browser moves along with what comes in above, which looks as if the shopper scrolled.
  element.style.overflowAnchor = 'none';
  requestAnimationFrame(step);
}
