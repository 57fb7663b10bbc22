import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import fastify from 'fastify';
import files from '@fastify/static';
import { buildInformation, fillStartPage } from '../scripts/start-page.mjs';
import retailer from '../retailers/demo.json' with { type: 'json' };

export interface DemoOptions {
  /** 0 takes a free one. */
  port?: number;
  /** Retailer settings that differ from the sample retailer's. */
  settings?: Record<string, unknown>;
  /** Per-build data that differs from the sample retailer's. */
  mobileData?: Record<string, unknown>;
}

export interface Demo {
  url: string;
  /** Requests that were refused for their form or whose path nobody serves. */
  problems: string[];
  close(): Promise<void>;
}

const shop = fileURLToPath(new URL('../dist/shop', import.meta.url));

/** Starts the stand-in back end, which also serves the built shop. */
export async function startDemo({ port = 0, mobileData = {} }: DemoOptions = {}): Promise<Demo> {
  const server = fastify();
  const problems: string[] = [];

  await server.register(files, { root: shop, index: false, wildcard: false });

  server.setNotFoundHandler((request, reply) => {
    if (request.method === 'GET' && request.headers.accept?.includes('text/html')) {
      const page = readFileSync(`${shop}/index.html`, 'utf8');
      const data = { ...retailer.mobileData, apiUrl: `http://${request.headers.host}/`, ...mobileData };
      return reply
        .type('text/html')
        .send(fillStartPage(page, { ...retailer, mobileData: data, build: buildInformation('demo') }));
    }
    problems.push(`unknown: ${request.method} ${request.url}`);
    console.error(problems.at(-1));
    return reply.code(404).send({ error: 'Not found' });
  });

  const url = await server.listen({ port, host: '127.0.0.1' });
  return { url, problems, close: () => server.close() };
}
