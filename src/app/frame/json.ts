/** Parses a JSON text. Returns the fallback if the text is missing, invalid or "null". */
export function tryParseJson<T>(text: string | null | undefined, fallback: T): T {
  try {
    return JSON.parse(text!) ?? fallback;
  } catch {
    return fallback;
  }
}

/**
 * Returns a copy of `base` with the values of `over`. Nested objects and arrays are merged entry by entry. Values that
 * are undefined are ignored.
 */
export function merged(base: object, over: object): Record<string, unknown> {
  const isRecord = (value: unknown): value is object =>
    !!value && (Array.isArray(value) || Object.getPrototypeOf(value) === Object.prototype);
  const result = (Array.isArray(base) ? [...base] : { ...base }) as Record<string, unknown>;
  for (const [key, value] of Object.entries(over)) {
    if (value === undefined) continue;
    const below = result[key];
    result[key] = isRecord(value) && isRecord(below) ? merged(below, value) : value;
  }
  return result;
}
