/** Also for tablets that call themselves a Macintosh, and for a Macintosh, which opens the same links. */
export const isIos = (): boolean => /iPhone|iPad|iPod|Macintosh/i.test(navigator.userAgent);
