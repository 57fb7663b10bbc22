const LONGEST = 100;

/** Converts a value to a text of 100 characters at most. Returns undefined if it is empty. */
export function toShortText(value: unknown): string | undefined {
  return value === undefined || value === null || value === '' ? undefined : String(value).slice(0, LONGEST);
}

/** Converts a value to a number with at most `digits` decimal places. Rounds halves away from zero. */
export function toRoundedNumber(value: unknown, digits = 0): number | undefined {
  const read = typeof value === 'string' ? Number(value) : value;
  if (typeof read !== 'number' || !Number.isFinite(read)) return undefined;
  const scale = 10 ** digits;
  // The last factor corrects numbers such as 1.005, whose binary value is slightly too small to be rounded up.
  return (Math.sign(read) * Math.round(Math.abs(read) * scale * (1 + Number.EPSILON))) / scale || 0;
}
