/** The shopper has asked the device for less motion. Styles heed that by themselves; what moves by script asks here. */
export const isMotionUnwanted = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches;

/**
 * Whether what takes turns by itself may do so now: never for who wants no motion, nor while somebody is at it, or at a
 * dialog that it may have opened.
 */
export const mayTurn = (element: Element): boolean =>
  !isMotionUnwanted() &&
  !element.matches(':is(:hover, :active, :focus-within)') &&
  !document.querySelector('[aria-modal=true], :modal');
