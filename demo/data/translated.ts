import { hebrew } from './hebrew.ts';
import { spanish } from './spanish.ts';

type Texts = Record<string, string>;

/** The translations by language id. */
const tables: Record<number, Texts> = { 1: hebrew, 3: spanish };

/**
 * Where a text is split if only its parts have translations: at HTML tags, and between the parts of an address such as
 * "Dizengoff St 120, Tel Aviv".
 */
const TAGS = /(<[^>]*>)/;
const ADDRESS = /(, | (?=\d+\b))/;

/** Translates the English texts in a response, as far as their translations are known. */
export function inLanguage(json: string, language = 0): string {
  const texts = tables[language];
  if (!texts) return json;
  // Doesn't translate the value of "key", because the app recognises the field of a form by it.
  return json.replace(/"key":"[^"]*"|"((?:[^"\\]|\\.)*)"(:?)/g, (literal, text?: string, isKey?: string) => {
    if (text === undefined) return literal;
    if (!isKey) return `"${translated(texts, text, TAGS, ADDRESS)}"`;
    // Some records contain a text only in English ("en") and Hebrew. The English text was just translated into Spanish,
    // so its key becomes "es".
    return language === 3 && text === 'en' ? '"es":' : literal;
  });
}

/** Translates the whole text if its translation is known, or else its parts. */
function translated(texts: Texts, text: string, separator?: RegExp, next?: RegExp): string {
  if (Object.hasOwn(texts, text)) return texts[text];
  if (!separator) return text;
  const parts = text.split(separator).map(part => translated(texts, part, next));
  return parts.join('');
}
