/** A whole number: with an optional "(" and "+", and whatever people put between digits. */
export const PHONE = /^\(?\+?(\d[\s,()-]*){7,15}$/;
/** A number without its country's and its area's code. */
export const LOCAL_NUMBER = /^\(?\+?\d[\d()-]*$/;

/** A retailer that lists no codes takes any; it may list them as numbers. */
export const isListed = (codes: (string | number)[] | undefined, code?: string): boolean =>
  !codes?.length || codes.some(each => String(each) === String(code));
