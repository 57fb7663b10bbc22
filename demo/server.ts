import { readFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { TypeBoxTypeProvider } from '@fastify/type-provider-typebox';
import compress from '@fastify/compress';
import files from '@fastify/static';
import fastify, { type FastifyInstance } from 'fastify';
import { buildInformation, fillStartPage } from '../scripts/start-page.mjs';
import greenBasket from '../retailers/demo.json' with { type: 'json' };
import { catalogRoutes } from './catalog.ts';
import { type Dialect, inDialect } from './data/dialect.ts';
import type { HomeComponent } from './data/home.ts';
import type { Market } from './data/market.ts';
import { GREEN, HOST } from './data/pictures.ts';
import type { Retailer } from './data/retailer.ts';
import { inLanguage } from './data/translated.ts';
import { cartRoutes } from './cart.ts';
import { couponRoutes } from './coupons.ts';
import { simulateShakyLine } from './line.ts';
import { type Routes, formCompiler, toValidationError, parseQuery, record } from './forms.ts';
import { accountRoutes } from './account.ts';
import { accountDeletionRoutes } from './account-deletion.ts';
import { verificationRoutes } from './verification.ts';
import { areaRoutes } from './areas.ts';
import { listRoutes } from './lists.ts';
import { joiningRoutes } from './joining.ts';
import { loyaltyRoutes } from './loyalty.ts';
import { checkoutRoutes } from './checkout.ts';
import { walletRoutes } from './wallet.ts';
import { orderRoutes } from './orders.ts';
import { paymentRoutes } from './payments.ts';
import { pictureRoutes } from './pictures.ts';
import { replacementRoutes } from './replacements.ts';
import { contentRoutes, scriptRoutes, videoRoutes } from './content.ts';
import { retailerRoutes } from './retailer.ts';
import { sessionRoutes } from './sessions.ts';
import { specialRoutes } from './specials.ts';
import { type State, createState } from './state.ts';
import { languageOf } from './words.ts';

export interface DemoOptions {
  /** The port of the back end. Without it, or with 0, any free port is used. */
  port?: number;
  /** Retailer settings that differ from the sample retailer's. */
  settings?: Record<string, unknown>;
  /** Other fields of the retailer's configuration that differ from the sample retailer's. */
  retailer?: Record<string, unknown>;
  /** The data for the start page, instead of `retailers/demo.json`. */
  build?: Omit<typeof greenBasket, 'mobileData'> & { mobileData: object; tagManager?: string };
  /** Fields that differ from `build.mobileData`. */
  mobileData?: Record<string, unknown>;
  /** The country of the shop, with its prices and taxes, if it isn't the sample retailer's. */
  market?: Market;
  /** The format of the responses, if it differs from the usual one, such as ids as text. */
  dialect?: Dialect;
  /** Blocks that the home screen shows before the sample retailer's. */
  home?: HomeComponent[];
  /** Whether the page reloads when the language changes, because responses contain many texts in one language only. */
  isBilingual?: boolean;
  /** The back end's time when it starts, for tests that depend on the hour or the weekday. */
  now?: Date;
  /** Delays responses at random, so that they don't arrive in the order of their requests. */
  line?: 'shaky';
}

export interface Demo {
  url: string;
  /** Messages about requests with an unknown URL, malformed requests, and errors of this back end. */
  problems: string[];
  state: State;
  /**
   * Lets requests fail from now on if their path ends with `path`. Status 0 closes the connection, 200 lets them
   * succeed again.
   */
  fail(path: string, status: number, body?: unknown): void;
  /** Delays requests from now on if their path ends with `path`. */
  delay(path: string, ms: number): void;
  close(): Promise<void>;
}

/** Functions that each add the routes of one part of the back end. */
const subsystems = [
  contentRoutes,
  videoRoutes,
  scriptRoutes,
  retailerRoutes,
  areaRoutes,
  catalogRoutes,
  specialRoutes,
  listRoutes,
  replacementRoutes,
  joiningRoutes,
  loyaltyRoutes,
  couponRoutes,
  accountRoutes,
  accountDeletionRoutes,
  verificationRoutes,
  sessionRoutes,
  cartRoutes,
  checkoutRoutes,
  walletRoutes,
  orderRoutes,
  paymentRoutes,
  pictureRoutes,
];

const shop = fileURLToPath(new URL('../dist/shop', import.meta.url));

/** Starts the sample back end, which also serves the built shop. */
export async function startDemo(options: DemoOptions = {}): Promise<Demo> {
  const { server, ...demo } = await createDemo(options);
  const url = await server.listen({ port: options.port ?? 0, host: '127.0.0.1' });
  return { ...demo, url, close: () => server.close() };
}

/** Creates the back end without opening a port. Tests send it requests with `server.inject`. */
export async function createDemo(options: DemoOptions = {}) {
  const state = createState(options);
  const problems: string[] = [];
  const failures = new Map<string, { status: number; body: unknown }>();
  const delays = new Map<string, number>();

  const report = (problem: string) => {
    problems.push(problem);
    console.error(problem);
  };

  const server = fastify({
    routerOptions: { querystringParser: parseQuery },
    forceCloseConnections: true,
    exposeHeadRoutes: false,
    // Runs before routing. The app sends PUT, PATCH and DELETE as a POST whose header contains the real method.
    rewriteUrl(request) {
      const method = request.headers['x-http-method-override'];
      if (request.method === 'POST' && typeof method === 'string') request.method = method;
      return request.url!.replace(/^\/+/, '/');
    },
  }).withTypeProvider<TypeBoxTypeProvider>();

  await server.register(compress);
  await server.register(files, { root: shop, serve: false, preCompressed: true, cacheControl: false });
  await server.register(async api => {
    setUpRequests(api, state, report, options.dialect);
    if (options.line) simulateShakyLine(api);
    api.addHook('preHandler', async (request, reply) => {
      const path = request.url.split('?')[0];
      const findRule = <T>(rules: Map<string, T>) => [...rules].filter(([end]) => path.endsWith(end)).at(-1)?.[1];
      await wait(findRule(delays));
      const failure = findRule(failures);
      if (!failure || failure.status === 200) return undefined;
      if (failure.status) return reply.code(failure.status).send(failure.body);
      request.raw.socket.destroy();
      return reply.hijack();
    });
    for (const routes of subsystems) routes(api, state);
  });
  server.get<{ Params: { '*': string } }>('/*', (request, reply) => {
    if (request.headers.accept?.includes('text/html')) {
      return reply.type('text/html').send(renderStartPage(request.headers.host!, options));
    }
    const file = request.params['*'];
    // A file whose name holds its hash never changes.
    const isHashed = /-[\w-]{8}\.(js|css|woff2)$/.test(file);
    return reply.header('Cache-Control', isHashed ? 'max-age=31536000, immutable' : 'max-age=0').sendFile(file);
  });
  server.setNotFoundHandler((request, reply) => {
    report(`unknown: ${request.method} ${request.url}`);
    return reply.code(404).send({ error: 'Page not found' });
  });

  return {
    server: server as FastifyInstance as Routes,
    state,
    problems,
    fail: (path: string, status: number, body: unknown = {}) => void failures.set(path, { status, body }),
    delay: (path: string, ms: number) => void delays.set(path, ms),
  };
}

/**
 * Sets up what all routes of the app have in common: checking requests, translating responses, and reporting errors.
 */
function setUpRequests(api: Routes, { retailer }: State, report: (problem: string) => void, dialect?: Dialect): void {
  api.setValidatorCompiler(formCompiler(dialect));
  api.setSchemaErrorFormatter((errors, part) => toValidationError(errors as never, part));

  const nothing = record({});
  api.addHook('onRoute', route => {
    route.schema = { querystring: nothing, ...(route.method === 'GET' ? {} : { body: nothing }), ...route.schema };
  });

  const readJson = api.getDefaultJsonParser('error', 'ignore');
  api.addContentTypeParser('application/json', { parseAs: 'string' }, (request, body, done) =>
    body ? readJson(request, body as string, done) : done(null, {}),
  );

  api.addHook('preValidation', async (request, reply) => {
    const query = request.query as Record<string, unknown>;
    const fault =
      (/\/:\w/.test(request.url) && 'the path holds a placeholder') ||
      (!request.routeOptions.config.page && query['appId'] !== '3' && 'query/appId must be 3');
    delete query['appId'];
    if (request.method !== 'GET') request.body ??= {};
    if (!fault) return;
    report(`refused: ${request.method} ${request.url}: ${fault}`);
    return reply.code(400).send({ error: fault });
  });

  api.addHook('onSend', async (request, reply, body) => {
    if (typeof body !== 'string') return body;
    const isJson = /json/.test(String(reply.getHeader('content-type')));
    const text = isJson ? inLanguage(body, languageOf(request.headers)) : body;
    const answer = adaptToRetailer(retailer, text).replaceAll(HOST, `http://${request.headers.host}`);
    return isJson && answer && dialect ? inDialect(answer, dialect) : answer;
  });

  api.setErrorHandler((error: Error & { code?: string; validation?: unknown; statusCode?: number }, request, reply) => {
    const status = error.validation ? 400 : (error.statusCode ?? 500);
    const { complete, destroyed } = request.raw;
    // A request that was cut off because the page was closed isn't a fault.
    const isCutOff = (destroyed && !complete) || error.code === 'ERR_STREAM_PREMATURE_CLOSE';
    if (!isCutOff) report(`${status < 500 ? 'refused' : 'broken'}: ${request.method} ${request.url}: ${error.message}`);
    return reply.code(status).send({ error: error.message });
  });
}

/**
 * Adapts a response to the retailer. All texts and drawings are made for the first sample retailer. For another one,
 * replaces the name, currency and colour in them.
 */
const adaptToRetailer = ({ name, shopTitle, currencySymbol, settings }: Retailer, text: string) =>
  name === greenBasket.title
    ? text
    : text
        .replaceAll(greenBasket.title, String(name))
        .replaceAll('גרין בסקט', (shopTitle as Record<number, string>)[1])
        .replaceAll('₪', String(currencySymbol))
        .replaceAll(GREEN, `#${settings['siteColor']}`);

declare module 'fastify' {
  interface FastifyContextConfig {
    /**
     * Whether the browser itself opens the URL, as for pages, scripts and pictures, instead of the app's REST client.
     */
    page?: boolean;
  }
}

const information = buildInformation('demo');

const languageScript = readFileSync(new URL('language.js', import.meta.url), 'utf8');

function renderStartPage(host: string, { build = greenBasket, mobileData, isBilingual = false }: DemoOptions): string {
  const tellLanguage = `<script data-is-bilingual="${isBilingual}">${languageScript}</script>`;
  const page = readFileSync(`${shop}/index.html`, 'utf8').replace('<!--data-->', all => tellLanguage + all);
  const data = { ...build.mobileData, apiUrl: `http://${host}/`, ...mobileData };
  return fillStartPage(page, { ...build, mobileData: data, build: information });
}
