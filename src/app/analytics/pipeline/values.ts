const LONGEST = 100;

/** What is sent as a text; an empty one isn't sent. */
export function text(value: unknown): string | undefined {
  return value === undefined || value === null || value === '' ? undefined : String(value).slice(0, LONGEST);
}

/** What is sent as a number, to so many digits after the point; halves go away from zero. */
export function number(value: unknown, digits = 0): number | undefined {
  const read = typeof value === 'string' ? Number(value) : value;
  if (typeof read !== 'number' || !Number.isFinite(read)) return undefined;
  const scale = 10 ** digits;
  // 1.005 is a little less in binary.
  return (Math.sign(read) * Math.round(Math.abs(read) * scale * (1 + Number.EPSILON))) / scale || 0;
}
