import { readFileSync } from 'node:fs';
import { basename, extname } from 'node:path';
import { drawMaterialSymbol } from '../scripts/material.mjs';
import { GREEN } from './data/pictures.ts';
import { type Routes, maybe, record, text } from './forms.ts';

const GREY = '#8a948f';
const BLUE = '#1a66c2';

/** Pictures that the maker of the back end provides for all shops. Here, each is a Material symbol in one colour. */
const drawings: Record<string, [name: string, colour: string]> = {
  'global/frontend-icons/missing-image.png': ['shopping-basket', '#c9d0cc'],
  'global/frontend-icons/backward-arrow.png': ['arrow-back', '#3c4641'],
  'global/frontend-icons/clock.png': ['schedule', GREY],
  'global/frontend-icons/cancel-icon-gray.png': ['cancel', GREY],
  'global/frontend-icons/express-delivery-grey.png': ['local-shipping', GREY],
  'global/frontend-icons/express-pickup-grey.png': ['storefront', GREY],
  'global/frontend-icons/login-with-otp-first.png': ['password', BLUE],
  'global/frontend-icons/otp-phone.png': ['sms', BLUE],
  'global/frontend-icons/otp-email.png': ['mail', BLUE],
  'global/mobile/images/icons/small-gg-map-marker.svg': ['location-on-fill', '#b3261e'],
  'backend/icons/delivery-provider/ready-blue.svg': ['package-2', BLUE],
  'backend/icons/delivery-provider/on-the-way-blue.svg': ['local-shipping', BLUE],
  'backend/icons/delivery-provider/delivered-blue.svg': ['check-circle', BLUE],
  'backend/mobile-express/express-delivery.svg': ['bolt-fill', GREEN],
  'backend/mobile-express/exspress-gray-icon.svg': ['bolt-fill', GREY],
};

const svg = (width: number, height: number, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width * 4}" height="${height * 4}" viewBox="0 0 ${width} ${height}">${content}</svg>`;

const voucher = svg(
  80,
  40,
  `<rect width="80" height="40" rx="3" fill="#f3f6ee"/><path d="M6 8h30v3H6zM6 14h20v2H6zM6 28h4v6H6zM12 28h2v6h-2zM16 28h5v6h-5zM23 28h2v6h-2zM27 28h4v6h-4z" fill="#3c4641"/>
  <rect x="44" y="22" width="30" height="8" rx="2" fill="none" stroke="#b3261e"/><text x="59" y="28" text-anchor="middle" font-size="5" font-family="monospace">1234 5678</text>`,
);
const welcome = svg(
  195,
  70,
  `<rect width="195" height="70" fill="${GREEN}1a"/><g transform="translate(79 16) scale(1.6)" fill="${GREEN}">${drawMaterialSymbol('celebration')}</g>`,
);

/** Adds the routes of the host with the pictures for all shops. */
export function contentRoutes(server: Routes): void {
  for (const folder of ['global', 'backend']) {
    server.get(`/${folder}/*`, { config: { page: true } }, (request, reply) => {
      const file = `${folder}/${(request.params as { '*': string })['*']}`;
      const special = file.includes('/tav-plus-') ? voucher : file.includes('/backgrounds/') ? welcome : undefined;
      const drawn = special ?? drawSharedPicture(file);
      return drawn ? reply.type('image/svg+xml').send(drawn) : reply.callNotFound();
    });
  }
}

/**
 * Adds the routes of third-party scripts that the app loads, and of the service worker for push messages, which is
 * empty.
 */
export function scriptRoutes(server: Routes): void {
  const scripts = {
    '/nagishli/nagishli.js': 'accessibility.js',
    '/push.js': 'push.js',
    '/share.js': 'share.js',
    '/tags.js': 'tags.js',
  };
  const query = record({ v: maybe(text), id: maybe(text), c: maybe(text) });
  for (const [path, file] of Object.entries(scripts)) {
    const script = readFileSync(new URL(file, import.meta.url));
    server.get(path, { config: { page: true }, schema: { querystring: query } }, (_, reply) =>
      reply.type('text/javascript').send(script),
    );
  }
  server.get('/push-worker.js', { config: { page: true } }, (_, reply) => reply.type('text/javascript').send(''));
}

const player = { showinfo: text, autoplay: text, rel: text };

const VIDEO_TYPES: Record<string, string> = {
  '.jpg': 'image/jpeg',
  '.m3u8': 'application/vnd.apple.mpegurl',
  '.mp4': 'video/mp4',
};

/**
 * Adds the routes of two video services: one streams the shop's own video, the other shows a page that only names the
 * video.
 */
export function videoRoutes(server: Routes): void {
  server.get(
    '/video/:name',
    { config: { page: true }, schema: { params: record({ name: text }) } },
    ({ params }, reply) =>
      reply
        .type(VIDEO_TYPES[extname(params.name)])
        .send(readFileSync(new URL(`data/video/${basename(params.name)}`, import.meta.url))),
  );
  server.get('/embed/:id', { config: { page: true }, schema: { querystring: record(player) } }, (request, reply) => {
    const { id } = request.params as { id: string };
    return reply
      .type('text/html')
      .send(`<body style="background:#111;color:#fff;font:16px Arial">▶ ${id.replace(/\W/g, '')}`);
  });
}

function drawSharedPicture(file: string): string | undefined {
  const drawing = drawings[file];
  return drawing && svg(24, 24, `<g fill="${drawing[1]}">${drawMaterialSymbol(drawing[0])}</g>`);
}
