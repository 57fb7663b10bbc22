export interface Drag {
  /** The mouse or a finger takes hold. */
  hold?: () => void;
  /** It has moved so many pixels to the right and down since then. */
  move: (right: number, down: number, time: number) => void;
  release?: (time: number) => void;
}

/**
 * Follows whatever drags the element, also beyond its edges. Call it outside the zone where nothing but the element
 * changes. The listeners go with the element.
 */
export function followDrag(element: HTMLElement, { hold, move, release }: Drag): void {
  let start: PointerEvent | undefined;
  // One finger drags; two enlarge the page.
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

/** Where an arrow key points; nothing for other keys. */
export const arrowOf = ({ key }: KeyboardEvent): readonly [x: number, y: number] | undefined => ARROWS[key];
