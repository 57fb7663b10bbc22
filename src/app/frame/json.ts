/** The value of a JSON text; the fallback when it is none. */
export function tryParseJson<T>(text: string | null | undefined, fallback: T): T {
  try {
    return JSON.parse(text!) ?? fallback;
  } catch {
    return fallback;
  }
}
