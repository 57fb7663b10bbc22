/**
 * Whether the device runs iOS. Also true for every Macintosh, because tablets may identify themselves as one, and
 * because it opens the same links.
 */
export const isIos = (): boolean => /iPhone|iPad|iPod|Macintosh/i.test(navigator.userAgent);
