import { Pipe, PipeTransform } from '@angular/core';
import { currency, roundCurrency } from './currency';
import { name } from './name';
import { translate } from './translate';

const FILTERS = { currency, name, roundCurrency, translate } as Record<string, (value: unknown) => unknown>;

export interface InterpolateOptions {
  /** Whether `interpolate` returns undefined if the text has no placeholders. */
  mustHaveExpression?: boolean;
  /** Whether `interpolate` returns undefined if a placeholder has no value. */
  allOrNothing?: boolean;
}

/**
 * Fills placeholders such as "{{path.to.value | filter}}" with values from `context`. A placeholder contains a path or
 * a quoted text, followed by names of filters. It may contain a replacement for a missing value, as in
 * "{{size || 'small'}}". It can't run code. Placeholders without a value are removed.
 */
export function interpolate(text: string, context?: object): string;
export function interpolate(text: string, context: object | undefined, options: InterpolateOptions): string | undefined;
export function interpolate(text: string, context: object = {}, options: InterpolateOptions = {}): string | undefined {
  if (!text?.includes('{{')) return options.mustHaveExpression ? undefined : text;
  let complete = true;
  const filled = text.replace(/\{\{(.*?)\}\}/gs, (_, expression: string) => {
    const value = evaluate(expression, context);
    complete &&= value != null;
    return value == null || typeof value === 'function' ? '' : String(value);
  });
  return complete || !options.allOrNothing ? filled : undefined;
}

function evaluate(expression: string, context: object): unknown {
  const [, sources, filters] = /^[\s(]*((?:'[^']*'|"[^"]*"|\|\||[^|()'"])*)((?:\|[^|]*)*)$/s.exec(expression) ?? [];
  if (!sources) return undefined;
  const value = sources
    .split('||')
    .reduce<unknown>((found, source) => found || read(source.trim(), context), undefined);
  const names = filters.match(/\w+/g) ?? [];
  return names.reduce(
    (result: unknown, filter) => (hasOwnKey(FILTERS, filter) ? FILTERS[filter](result) : undefined),
    value,
  );
}

const read = (source: string, context: object): unknown =>
  /^['"]/.test(source) ? source.slice(1, -1) : source.split('.').reduce(readOwn, context);

const hasOwnKey = (record: unknown, key: string) => record != null && Object.hasOwn(Object(record), key);
const readOwn = (record: unknown, key: string) =>
  hasOwnKey(record, key) ? (record as Record<string, unknown>)[key] : undefined;

@Pipe({ name: 'interpolate', pure: false })
export class InterpolatePipe implements PipeTransform {
  readonly transform = interpolate;
}
