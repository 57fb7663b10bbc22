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
import { shakyLine } from './line.ts';
import { type Routes, formCompiler, explain, readQuery, record } from './forms.ts';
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
  /** 0 takes a free one. */
  port?: number;
  /** Retailer settings that differ from the sample retailer's. */
  settings?: Record<string, unknown>;
  /** Other fields of the retailer configuration that differ. */
  retailer?: Record<string, unknown>;
  /** What its start page is made from, instead of the sample retailer's. */
  build?: Omit<typeof greenBasket, 'mobileData'> & { mobileData: object; tagManager?: string };
  /** Per-build data that differs from that. */
  mobileData?: Record<string, unknown>;
  /** Where the shop is, if not in the sample retailer's country. */
  market?: Market;
  /** How its back end writes answers, if otherwise. */
  dialect?: Dialect;
  /** What its home screen shows before the sample retailer's blocks. */
  home?: HomeComponent[];
  /** A change of language loads the shop anew, as much of what it shows comes in one. */
  isBilingual?: boolean;
  /** The time at the start, for what depends on the hour or the weekday. */
  now?: Date;
  /** Its answers come late and overtake each other. */
  line?: 'shaky';
}

export interface Demo {
  url: string;
  /** Requests that were refused for their form or whose path nobody serves. */
  problems: string[];
  state: State;
  /** From now on, requests whose path ends so fail. Status 0 cuts the connection, 200 lets them pass again. */
  fail(path: string, status: number, body?: unknown): void;
  /** From now on, requests whose path ends so wait first. */
  delay(path: string, ms: number): void;
  close(): Promise<void>;
}

/** The subsystems' files of routes. */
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

/** Starts the stand-in back end, which also serves the built shop. */
export async function startDemo(options: DemoOptions = {}): Promise<Demo> {
  const { server, ...demo } = await createDemo(options);
  const url = await server.listen({ port: options.port ?? 0, host: '127.0.0.1' });
  return { ...demo, url, close: () => server.close() };
}

/** The back end without a port: `server.inject` asks it. */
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
    routerOptions: { querystringParser: readQuery },
    forceCloseConnections: true,
    exposeHeadRoutes: false,
    // Runs before routing: methods that don't pass every proxy travel in a header.
    rewriteUrl(request) {
      const method = request.headers['x-http-method-override'];
      if (request.method === 'POST' && typeof method === 'string') request.method = method;
      return request.url!.replace(/^\/+/, '/');
    },
  }).withTypeProvider<TypeBoxTypeProvider>();

  await server.register(compress);
  await server.register(files, { root: shop, serve: false, preCompressed: true, cacheControl: false });
  await server.register(async api => {
    takeRequests(api, state, report, options.dialect);
    if (options.line) shakyLine(api);
    api.addHook('preHandler', async (request, reply) => {
      const path = request.url.split('?')[0];
      const last = <T>(rules: Map<string, T>) => [...rules].filter(([end]) => path.endsWith(end)).at(-1)?.[1];
      await wait(last(delays));
      const failure = last(failures);
      if (!failure || failure.status === 200) return undefined;
      if (failure.status) return reply.code(failure.status).send(failure.body);
      request.raw.socket.destroy();
      return reply.hijack();
    });
    for (const routes of subsystems) routes(api, state);
  });
  server.get<{ Params: { '*': string } }>('/*', (request, reply) => {
    if (request.headers.accept?.includes('text/html')) {
      return reply.type('text/html').send(startPage(request.headers.host!, options));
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

/** What holds for every request of the app: its form, its mark, and that a refusal says why. */
function takeRequests(api: Routes, { retailer }: State, report: (problem: string) => void, dialect?: Dialect): void {
  api.setValidatorCompiler(formCompiler(dialect));
  api.setSchemaErrorFormatter((errors, part) => explain(errors as never, part));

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
    const answer = inWordsOf(retailer, text).replaceAll(HOST, `http://${request.headers.host}`);
    return isJson && answer && dialect ? inDialect(answer, dialect) : answer;
  });

  api.setErrorHandler((error: Error & { code?: string; validation?: unknown; statusCode?: number }, request, reply) => {
    const status = error.validation ? 400 : (error.statusCode ?? 500);
    const { complete, destroyed } = request.raw;
    // A page that was closed in the middle of a request did nothing wrong.
    const isCutOff = (destroyed && !complete) || error.code === 'ERR_STREAM_PREMATURE_CLOSE';
    if (!isCutOff) report(`${status < 500 ? 'refused' : 'broken'}: ${request.method} ${request.url}: ${error.message}`);
    return reply.code(status).send({ error: error.message });
  });
}

/** Texts are written for the first sample retailer, and drawings made in its colour. */
const inWordsOf = ({ name, shopTitle, currencySymbol, settings }: Retailer, text: string) =>
  name === greenBasket.title
    ? text
    : text
        .replaceAll(greenBasket.title, String(name))
        .replaceAll('גרין בסקט', (shopTitle as Record<number, string>)[1])
        .replaceAll('₪', String(currencySymbol))
        .replaceAll(GREEN, `#${settings['siteColor']}`);

declare module 'fastify' {
  interface FastifyContextConfig {
    /** Opened by the browser itself, not by the app's REST client. */
    page?: boolean;
  }
}

const information = buildInformation('demo');

const languageScript = readFileSync(new URL('language.js', import.meta.url), 'utf8');

function startPage(host: string, { build = greenBasket, mobileData, isBilingual = false }: DemoOptions): string {
  const tellLanguage = `<script data-is-bilingual="${isBilingual}">${languageScript}</script>`;
  const page = readFileSync(`${shop}/index.html`, 'utf8').replace('<!--data-->', all => tellLanguage + all);
  const data = { ...build.mobileData, apiUrl: `http://${host}/`, ...mobileData };
  return fillStartPage(page, { ...build, mobileData: data, build: information });
}
