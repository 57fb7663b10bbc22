/** Whether the shopper has set the device to show less motion. Only scripts need this: styles use a media query. */
export const isMotionUnwanted = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches;

/**
 * Whether an element that changes by itself, such as a carousel, may change now. It may not if the shopper wants less
 * motion, doesn't see the element, is using it, or has a dialog open.
 */
export const mayAutoAdvance = (element: Element): boolean =>
  !isMotionUnwanted() &&
  !document.hidden &&
  element.getBoundingClientRect().bottom >= 0 &&
  !element.matches(':is(:hover, :active, :focus-within)') &&
  !document.querySelector('[aria-modal=true], :modal');
