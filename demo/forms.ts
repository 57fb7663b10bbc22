import type { TypeBoxTypeProvider } from '@fastify/type-provider-typebox';
import { Ajv, type ErrorObject, type ValidateFunction } from 'ajv';
import type {
  FastifyBaseLogger,
  FastifyInstance,
  FastifySchemaCompiler,
  RawReplyDefaultExpression,
  RawRequestDefaultExpression,
  RawServerDefault,
} from 'fastify';
import { type Static, type TProperties, type TSchema, Type } from 'typebox';
import type { Dialect } from './data/dialect.ts';

/**
 * The type of the Fastify server, for files that add routes. A route declares the schema of its requests, and gets them
 * typed:
 *
 *     api.get('/v2/x/:rid', { schema: { params: ids('rid'), querystring: record({ size: int }) } }, request => ...)
 *
 * Requests with other fields, or without a required one, are refused. This reveals misspelt fields in the app.
 */
export type Routes = FastifyInstance<
  RawServerDefault,
  RawRequestDefaultExpression,
  RawReplyDefaultExpression,
  FastifyBaseLogger,
  TypeBoxTypeProvider
>;

export const text = Type.String();
export const int = Type.Integer();
export const number = Type.Number();
export const textOrNumber = Type.Union([text, number]);
export const flag = Type.Boolean();
/** Any value, without a check. */
export const anything = Type.Unknown();

/** A record with these fields and no others. */
export const record = <T extends TProperties>(fields: T) => Type.Object(fields, { additionalProperties: false });
/** A field that may be left out. */
export const maybe = <T extends TSchema>(form: T) => Type.Optional(form);
export const list = <T extends TSchema>(form: T) => Type.Array(form);
export const orNull = <T extends TSchema>(form: T) => Type.Union([form, Type.Null()]);
/** A record with any keys, whose values all have this schema. */
export const table = <T extends TSchema>(form: T) => Type.Record(Type.String(), form);
/** The schema of the ids in a URL, such as `ids('rid')` for "/retailers/:rid". */
export const ids = <K extends string>(...names: K[]) =>
  record(Object.fromEntries(names.map(name => [name, int])) as Record<K, typeof int>);

export type FormOf<T extends TSchema> = Static<T>;

const options = { allErrors: true, strict: false };
const strict = new Ajv(options);
/** Validates the parameters and query of a URL. Their values are texts, so "3" is accepted as a number. */
const lenient = new Ajv({ ...options, coerceTypes: true });

type Compiler = FastifySchemaCompiler<TSchema & { properties?: TProperties }>;

/**
 * Returns the function that turns schemas into validators. Each schema is compiled at its first request, because
 * compiling all of them would slow down the start. In the dialect "text-ids", bodies may contain numbers as text.
 */
export const formCompiler =
  (dialect?: Dialect): Compiler =>
  ({ schema, httpPart }) => {
    const isBody = httpPart === 'body';
    const lists = isBody ? [] : Object.entries(schema.properties ?? {}).filter(([, form]) => 'items' in form);
    const forms = !isBody ? [lenient] : dialect === 'text-ids' ? [strict, lenient] : [strict];
    let validators: ValidateFunction[] | undefined;
    const check = (values: Record<string, unknown>) => {
      validators ??= forms.map(form => form.compile(schema));
      for (const [name] of lists) if (name in values) values[name] = [values[name]].flat();
      const isFit = validators.some(validate => validate(values));
      check.errors = validators[0].errors;
      return isFit;
    };
    check.errors = undefined as ValidateFunction['errors'];
    return check;
  };

export function toValidationError(errors: ErrorObject[], part: string): Error {
  const lines = errors.map(({ instancePath, message, params }) => {
    const extra = params['additionalProperty'];
    return extra ? `${part}${instancePath} has an unknown field "${extra}"` : `${part}${instancePath} ${message}`;
  });
  return new Error([...new Set(lines)].join('; '));
}

/** Returns an error that refuses a request with status 400 when it is thrown. For faults that a schema can't find. */
export const malformed = (problem: string): Error => Object.assign(new Error(problem), { statusCode: 400 });

/** Parses a query as the app writes it: records are JSON, and lists repeat their key. */
export function parseQuery(query: string): Record<string, unknown> {
  const values: Record<string, unknown[]> = {};
  for (const [key, value] of new URLSearchParams(query)) (values[key] ??= []).push(parseIfJson(value));
  return Object.fromEntries(Object.entries(values).map(([key, all]) => [key, all.length > 1 ? all : all[0]]));
}

function parseIfJson(value: string): unknown {
  if (!/^[[{]/.test(value)) return value;
  try {
    return JSON.parse(value);
  } catch {
    return value;
  }
}
