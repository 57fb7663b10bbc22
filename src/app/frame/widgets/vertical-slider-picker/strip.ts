/** The measures of a strip, in pixels and numbers of options. Offsets are 0 at the start and negative further on. */
export interface Measures {
  /** Of the strip and of one option. */
  width: number;
  optionWidth: number;
  count: number;
  visible: number;
  /** What stands between the strip's start and the first option when that is the current one. */
  lead: number;
  /** The last option may be dragged to the start; else only until the last ones fill the strip. */
  toLast: boolean;
  /** An option stands at its own place always, without limit at the end or centring. */
  exact: boolean;
}

export interface Touch {
  x: number;
  y: number;
  time: number;
}

/** The option nearest to where the current one stands. */
export const nearest = (offset: number, { optionWidth, lead }: Measures): number =>
  Math.max(0, Math.floor((-offset - lead) / optionWidth + 0.5));

/** The offset within the ends of the strip. */
export function within(offset: number, { optionWidth, count, visible, lead, toLast }: Measures): number {
  const end = -(count - (toLast ? 1 : visible)) * optionWidth;
  return Math.min(Math.max(0, -lead), Math.max(Math.min(end, end - lead), offset));
}

/** Where the strip rests with that option current. */
export function restOf(index: number, { width, optionWidth, count, visible, lead, exact }: Measures): number {
  const surplus = exact ? 0 : Math.max(0, index + visible - count);
  const first = Math.max(0, index - surplus);
  let free = first && !exact ? width - visible * optionWidth : 0;
  if (index + visible < count) free /= 2;
  const offset = free - (first * optionWidth + lead);
  // Nothing stands before the first option, also where a later one would be centred.
  return exact ? offset : Math.min(Math.max(0, -lead), offset);
}

/** How far a flick carries on: the speed of the last 200 ms for another 200 ms. `side` is -1 from right to left. */
export function glide(touches: readonly Touch[], now: number, side: number): number {
  const from = touches.find(({ time }) => now - time <= 200);
  const to = touches.at(-1)!;
  if (!from || from === to || from.time === to.time) return 0;
  const way = (to.x - from.x) * side;
  return Math.abs(to.y - from.y) > Math.abs(way) ? 0 : (way * 200) / (to.time - from.time);
}
