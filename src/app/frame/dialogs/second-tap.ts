/** Quick taps at the same place belong together if the time between them is shorter than this, in milliseconds. */
export const TOGETHER_MS = 500;
/** Two taps at most this far apart, in pixels, count as taps at the same place. */
const NEAR = 30;

let last: PointerEvent | undefined;
let isStopping = false;

/**
 * Call this when something opens, closes or changes under the finger. Ignores further quick taps at the same place,
 * which would otherwise hit what has appeared there. The next tap after a pause, or at another place, works again.
 */
export function ignoreQuickTaps(): void {
  isStopping = true;
}

const blockQuickTap = (event: PointerEvent) => {
  // Clicks by the keyboard have the `detail` 0. They are never ignored.
  if (!event.detail) return;
  isStopping &&= isQuickTap(event);
  last = event;
  if (isStopping) {
    event.preventDefault();
    event.stopPropagation();
  } else if ((event.target as Element).closest('button[aria-expanded]')) ignoreQuickTaps();
};

/**
 * Whether this tap quickly follows the one before, at the same place. For a mouse, browsers count such clicks in
 * `detail`. For a finger, they stop counting at three, or don't count at all, so the time and the place are compared.
 */
function isQuickTap({ detail, pointerType, timeStamp, clientX, clientY }: PointerEvent): boolean {
  if (detail > 1) return true;
  if (pointerType === 'mouse' || !last) return false;
  return timeStamp - last.timeStamp < TOGETHER_MS && Math.hypot(clientX - last.clientX, clientY - last.clientY) < NEAR;
}

document.addEventListener('click', blockQuickTap, { capture: true });

/** Where the key that is being held was pressed. */
let heldOn: EventTarget | null;

/**
 * Ignores a held Enter key after the focus has moved. Otherwise, the key would also click what gets the focus, for
 * example "Delete" in a dialog, and then the next row.
 */
const blockHeldEnter = (event: KeyboardEvent) => {
  if (!event.repeat) heldOn = event.target;
  else if (event.key === 'Enter' && event.target !== heldOn) event.preventDefault();
};

document.addEventListener('keydown', blockHeldEnter, { capture: true });
