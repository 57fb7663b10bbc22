import { stopSecondTap } from '../dialogs/second-tap';
import { wait } from '../wait';

/** So long may a row take to close. */
const TRIES = 10;

/**
 * To be called just before a row or a button leaves the page, where the next one moves up to its place: a finger that goes
 * on tapping doesn't press that, and a keyboard goes on with it.
 */
export function moveUp(): void {
  stopSecondTap();
  void followFocus();
}

async function followFocus(): Promise<void> {
  const focused = document.activeElement;
  if (!focused || focused === document.body) return;
  const places: { around: Element; at: number }[] = [];
  for (let each = focused; each.parentElement; each = each.parentElement) {
    places.push({ around: each.parentElement, at: [...each.parentElement.children].indexOf(each) });
  }
  for (let tries = 0; focused.isConnected && tries < TRIES; tries++) await wait(50);
  if (focused.isConnected || document.activeElement !== document.body) return;
  const { around, at } = places.find(place => place.around.isConnected)!;
  const { [at]: next } = around.children;
  const isNext = (element: Element) =>
    next
      ? element === next || !!(next.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING)
      : around.compareDocumentPosition(element) === Node.DOCUMENT_POSITION_FOLLOWING;
  const screen = around.closest('#main, [role=dialog]') ?? document;
  const controls = [...screen.querySelectorAll<HTMLElement>('button:enabled, input:enabled, a[href]')];
  controls.find(each => each.tabIndex >= 0 && each.offsetParent && isNext(each))?.focus({ preventScroll: true });
}
