import { stopSecondTap } from '../dialogs/second-tap';
import { wait } from '../wait';

/** So long may a row take to close. */
const TRIES = 10;

/**
 * To be called just before a row or a button leaves the page, where the next one moves up to its place: a finger that goes
 * on tapping doesn't press that, and a keyboard goes on with it, or with the `next` step where there is one: what stands in
 * that place may undo the one just taken.
 */
export function moveUp(next?: string): void {
  stopSecondTap();
  void followFocus(next);
}

async function followFocus(next?: string): Promise<void> {
  const focused = document.activeElement;
  if (!focused || focused === document.body) return;
  const screen = focused.closest('#main, [role=dialog]') ?? document;
  const controls = () =>
    [...screen.querySelectorAll<HTMLElement>('button:enabled, input:enabled, a[href]')].filter(
      each => each.tabIndex >= 0 && each.offsetParent,
    );
  const before = controls().filter(each => each.compareDocumentPosition(focused) & Node.DOCUMENT_POSITION_FOLLOWING);
  for (let tries = 0; focused.isConnected && tries < TRIES; tries++) await wait(50);
  if (focused.isConnected || document.activeElement !== document.body) return;
  const left = controls();
  const step = next && left.find(each => each.matches(next));
  (step || left[left.findLastIndex(each => before.includes(each)) + 1])?.focus({ preventScroll: true });
}
