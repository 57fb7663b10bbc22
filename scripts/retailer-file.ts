import { existsSync, readFileSync } from 'node:fs';
import { LANGUAGES } from '../src/app/translations/enums.ts';

type Json = Record<string, unknown>;
type Rule = [isRight: (value: unknown, beside: Json) => boolean, meaning: string];

const isText = (value: unknown) => typeof value === 'string' && !!value;
const isObject = (value: unknown): value is Json => !!value && typeof value === 'object' && !Array.isArray(value);

/** Whether a value is a URL with https://. For this computer, http:// is allowed, too. */
const isSecureUrl = (value: unknown) =>
  typeof value === 'string' && /^(https:\/\/[^/\s]|http:\/\/(localhost|127\.0\.0\.1)\b)/.test(value);
const isUrlWithoutSlash = (value: unknown) => isSecureUrl(value) && !/\/$/.test(value as string);
/** Whether a value is the URL of a script. A path on the shop's own host is allowed, too. */
const isScriptUrl = (value: unknown) => isSecureUrl(value) || /^\/[^/]/.test(String(value));

const languages = Object.entries(LANGUAGES).map(([culture, id]) => `${id} for "${culture}"`);

/**
 * The fields that are checked, because a mistake in them would leave the page blank, or give it a wrong look or
 * language. Fields and sections with a "?" may be missing.
 */
const FIELDS: Record<string, Rule> = {
  title: [isText, 'the name of the shop'],
  'contentHost?': [isUrlWithoutSlash, 'a URL with https:// and without a slash at its end'],
  'imageStorage?': [isUrlWithoutSlash, 'a URL with https:// and without a slash at its end'],
  'maps?': [isObject, 'an object, as in retailers/demo.json'],
  'maps?.script': [isScriptUrl, 'the URL of the maps service’s script, with https://'],
  'captcha?': [isObject, 'an object, as in retailers/demo.json'],
  'captcha?.script': [isScriptUrl, 'the URL of the captcha provider’s script, with https://'],
  'captcha?.siteKey': [isText, 'the retailer’s key at the captcha provider'],
  mobileData: [isObject, 'an object, as in retailers/demo.json'],
  'mobileData.retailerId': [Number.isInteger, 'the number by which the back end knows the retailer'],
  'mobileData.retailerCulture': [
    culture => Object.keys(LANGUAGES).includes(culture as string),
    `the shop’s language, one of "${Object.keys(LANGUAGES).join('", "')}"`,
  ],
  'mobileData.retailerLanguageId': [
    (id, { retailerCulture }) => id === ((LANGUAGES as Json)[retailerCulture as string] ?? id),
    `the number of the language in "retailerCulture": ${languages.join(', ')}`,
  ],
  'mobileData.timeZoneOffset': [
    // All time zones differ by quarters of an hour. So this also finds an offset in hours.
    offset => Number(offset) % 15 === 0 && Number.isInteger(offset),
    'the minutes from the shop’s time to UTC: 300 for New York',
  ],
  'mobileData.apiUrl?': [isSecureUrl, 'the URL of the back end, with https://'],
  'mobileData.siteMainColor?': [
    color => /^[\da-f]{6}$/i.test(color as string),
    'six hexadecimal digits, such as "0A7A4B"',
  ],
  'mobileData.companyDetails': [isObject, 'an object, as in retailers/demo.json'],
  'mobileData.companyDetails.apiRootDomain': [isText, 'the domain of the back end’s maker'],
  'mobileData.multiRetailers': [isObject, '{ "is": false }, unless the shop sells for several retailers'],
  'mobileData.multiRetailers.is': [is => typeof is === 'boolean', 'true or false'],
};

const DESCRIPTIONS = 'src/app/frame/mobile-data.ts';

/** Returns messages for the fields of `section` that the interface `type` doesn't have. */
function findUnknownFields(section: unknown, path: string, type: 'MobileData' | 'StartPage'): string[] {
  const source = readFileSync(new URL(`../${DESCRIPTIONS}`, import.meta.url), 'utf8');
  const [description] = source.split(`interface ${type} {`)[1].split('\n}');
  const known = [...description.matchAll(/^  (\w+)\??:/gm)].map(([, name]) => name);
  return Object.keys(isObject(section) ? section : {})
    .filter(name => !known.includes(name))
    .map(name => `"${path}${name}" isn’t a known field. "${type}" in ${DESCRIPTIONS} describes those that are.`);
}

/** Returns a message for each wrong field in a retailer's data. */
export function findFaults(data: unknown): string[] {
  if (!isObject(data)) return ['It must contain an object, as retailers/demo.json does.'];
  const { title: _, ...blocks } = data;
  const unknown = [
    ...findUnknownFields(blocks, '', 'StartPage'),
    ...findUnknownFields(data['mobileData'], 'mobileData.', 'MobileData'),
  ];
  const wrong = Object.entries(FIELDS).flatMap(([field, [isRight, meaning]]) => {
    const names = field.split('.');
    const last = names.pop()!;
    const beside = names.reduce<unknown>((owner, name) => isObject(owner) && owner[name.replace('?', '')], data);
    // If a whole section is missing, its fields get no messages of their own.
    if (!isObject(beside)) return [];
    const value = beside[last.replace('?', '')];
    const isLeftOut = (value ?? '') === '' && last.endsWith('?');
    if (isLeftOut || isRight(value, beside)) return [];
    const found = value === undefined ? 'is missing: it' : `is ${JSON.stringify(value)}, but`;
    return `"${field.replaceAll('?', '')}" ${found} must be ${meaning}.`;
  });
  return [...wrong, ...unknown];
}

/** Returns the data in a retailer's file. If the file has mistakes, prints them and ends the process. */
export function readRetailerOrExit(file: string) {
  const exitWith = (...problems: string[]): never => {
    console.error([`${file}:`, ...problems].join('\n  '));
    process.exit(1);
  };
  if (!existsSync(file)) return exitWith('There is no such file.');
  const text = readFileSync(file, 'utf8');
  let data;
  try {
    data = JSON.parse(text);
  } catch (error) {
    const { message } = error as Error;
    const position = Number(/position (\d+)/.exec(message)?.[1] ?? text.length);
    return exitWith(`Line ${text.slice(0, position).split('\n').length} isn’t valid JSON. ${message}.`);
  }
  const found = findFaults(data);
  return found.length ? exitWith(...found) : data;
}
