import { ignoreQuickTaps } from '../dialogs/second-tap';
import { wait } from '../wait';

/** How many times to wait 50 ms for the row to be removed. */
const TRIES = 10;

/**
 * Call this just before a row or a button is removed and the next one moves up to its place. Further quick taps there
 * are ignored. The keyboard's focus moves to the next control, or to the control that matches the selector `next`, if
 * there is one. Pass `next` if the next control could undo what the shopper has just done.
 */
export function prepareRemoval(next?: string): void {
  ignoreQuickTaps();
  void focusNextControl(next);
}

async function focusNextControl(next?: string): Promise<void> {
  const focused = document.activeElement;
  if (!focused || focused === document.body) return;
  const screen = focused.closest('#main, [role=dialog]') ?? document;
  // On a touch screen, a field for text would open the keyboard.
  const fields = matchMedia('(hover: hover)').matches ? 'input' : '[type=checkbox], [type=radio]';
  const controls = () =>
    [...screen.querySelectorAll<HTMLElement>(`button:enabled, :is(${fields}):enabled, a[href]`)].filter(
      each => each.tabIndex >= 0 && each.offsetParent,
    );
  const before = controls().filter(each => each.compareDocumentPosition(focused) & Node.DOCUMENT_POSITION_FOLLOWING);
  for (let tries = 0; focused.isConnected && tries < TRIES; tries++) await wait(50);
  if (focused.isConnected || document.activeElement !== document.body) return;
  const left = controls();
  const step = next && left.find(each => each.matches(next));
  (step || left[left.findLastIndex(each => before.includes(each)) + 1])?.focus({ preventScroll: true });
}
