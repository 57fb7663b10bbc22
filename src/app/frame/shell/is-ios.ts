/** Whether the device runs iOS. Also true for every Macintosh, because some tablets identify themselves as one. */
export const isIos = (): boolean => /iPhone|iPad|iPod|Macintosh/i.test(navigator.userAgent);
