/** The shopper has asked the device for less motion. Styles heed that by themselves; what moves by script asks here. */
export const isMotionUnwanted = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches;
