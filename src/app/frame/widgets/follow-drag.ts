export interface Drag {
  /** Called when the mouse button or a finger goes down on the element. */
  hold?: () => void;
  /** Called when the mouse or the finger moves, with the distance from the start in pixels. */
  move: (right: number, down: number, time: number) => void;
  release?: (time: number) => void;
}

/**
 * Calls the given functions while the mouse or a finger drags the element, even outside its edges. Call this outside
 * Angular's zone if only the element itself changes. The listeners are removed together with the element.
 */
export function followDrag(element: HTMLElement, { hold, move, release }: Drag): void {
  let start: PointerEvent | undefined;
  // One finger drags the element instead of scrolling the page, but two fingers still zoom.
  element.style.touchAction = 'pinch-zoom';
  element.addEventListener('pointerdown', event => {
    if (start || !event.isPrimary || event.button) return;
    event.preventDefault();
    element.setPointerCapture(event.pointerId);
    start = event;
    hold?.();
  });
  element.addEventListener('pointermove', event => {
    if (event.pointerId !== start?.pointerId) return;
    move(event.clientX - start.clientX, event.clientY - start.clientY, event.timeStamp);
  });
  element.addEventListener('lostpointercapture', event => {
    if (event.pointerId !== start?.pointerId) return;
    start = undefined;
    release?.(event.timeStamp);
  });
}

const ARROWS: Record<string, readonly [x: number, y: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/** Returns the direction of an arrow key, or undefined for other keys. */
export const arrowOf = ({ key }: KeyboardEvent): readonly [x: number, y: number] | undefined => ARROWS[key];
