/** Taps at the same place belong together when they follow each other so soon. */
export const TOGETHER_MS = 500;
/** A finger that goes on tapping hits this near, in pixels. */
const NEAR = 30;

let last: PointerEvent | undefined;
let isStopping = false;

/**
 * To be called when something opens, closes or changes under the finger: the next of some quick taps would otherwise press
 * what is there now, or the same once more. Ends with the next tap that comes after a pause, or elsewhere.
 */
export function stopSecondTap(): void {
  isStopping = true;
}

const check = (event: PointerEvent) => {
  // Keys click too, with 0.
  if (!event.detail) return;
  isStopping &&= goesOn(event);
  last = event;
  if (isStopping) {
    event.preventDefault();
    event.stopPropagation();
  } else if ((event.target as Element).closest('button[aria-expanded]')) stopSecondTap();
};

/** Browsers count the clicks of a mouse, but of a finger's taps three at most, or none. */
function goesOn({ detail, pointerType, timeStamp, clientX, clientY }: PointerEvent): boolean {
  if (detail > 1) return true;
  if (pointerType === 'mouse' || !last) return false;
  return timeStamp - last.timeStamp < TOGETHER_MS && Math.hypot(clientX - last.clientX, clientY - last.clientY) < NEAR;
}

document.addEventListener('click', check, { capture: true });
