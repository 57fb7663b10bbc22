import { hebrew } from './hebrew.ts';
import { spanish } from './spanish.ts';

type Texts = Record<string, string>;

/** By language id. */
const tables: Record<number, Texts> = { 1: hebrew, 3: spanish };

/** Tags, and what stands between the parts of an address: "Dizengoff St 120, Tel Aviv". */
const TAGS = /(<[^>]*>)/;
const ADDRESS = /(, | (?=\d+\b))/;

/** An answer as a reader of that language gets it: what is written in one language at a time is in that one. */
export function inLanguage(json: string, language = 0): string {
  const texts = tables[language];
  if (!texts) return json;
  // The name of a form's field stays, for the app knows the field by it.
  return json.replace(/"key":"[^"]*"|"((?:[^"\\]|\\.)*)"(:?)/g, (literal, text?: string, isKey?: string) => {
    if (text === undefined) return literal;
    if (!isKey) return `"${translated(texts, text, TAGS, ADDRESS)}"`;
    // What is written in English and Hebrew only.
    return language === 3 && text === 'en' ? '"es":' : literal;
  });
}

/** The whole text if it is known, else its parts. */
function translated(texts: Texts, text: string, separator?: RegExp, next?: RegExp): string {
  if (Object.hasOwn(texts, text)) return texts[text];
  if (!separator) return text;
  const parts = text.split(separator).map(part => translated(texts, part, next));
  return parts.join('');
}
