import { readFileSync } from 'node:fs';
import { basename } from 'node:path';
import {
  type Drawing,
  drawAppIcon,
  drawContent,
  drawGroup,
  drawIcon,
  drawLogo,
  drawProduct,
  drawScene,
} from './data/pictures.ts';
import { FRAMES } from './data/products.ts';
import { type Routes, int, record, text } from './forms.ts';
import type { State } from './state.ts';

const opened = { config: { page: true } };
const named = { ...opened, schema: { params: record({ name: text }) } };
const bare = (file: string) => file.replace(/\.\w+$/, '');

/** Everything that the shop shows is drawn when asked for, and scales to the size that the app wants. */
export function pictureRoutes(api: Routes, { drawings, specials, coupons, recipes }: State): void {
  api.addHook('onSend', async (request, reply) => {
    if (request.url.startsWith('/pictures/') && reply.statusCode === 200) {
      reply.header('cache-control', 'max-age=86400');
      if (reply.getHeader('content-type') !== 'image/jpeg') reply.type('image/svg+xml');
    }
  });
  const drawingsOf = (products: { id: number }[]) => products.slice(0, 3).map(({ id }): Drawing => drawings.get(id)!);

  api.get(
    '/pictures/products/:id/:size',
    { ...opened, schema: { params: record({ id: int, size: text }) } },
    ({ params }) => drawProduct(drawings.get(params.id)!),
  );
  const sized = { id: int, size: text };
  api.get('/pictures/contents/:id/:size', { ...opened, schema: { params: record(sized) } }, ({ params }) =>
    drawContent(drawings.get(params.id)!),
  );
  api.get(
    '/pictures/turning/:id/:size/:frame',
    { ...opened, schema: { params: record({ ...sized, frame: text }) } },
    ({ params }) => drawProduct(drawings.get(params.id)!, parseInt(params.frame) / FRAMES),
  );
  api.get('/pictures/specials/:name', named, ({ params }) =>
    drawGroup(
      drawingsOf([...specials, ...coupons].find(({ special }) => special.id === Number(bare(params.name)))!.products),
    ),
  );
  api.get('/pictures/recipes/:name', named, ({ params }) =>
    drawScene('#f3efe6', recipes.find(({ id }) => id === Number(bare(params.name)))!.drawings),
  );
  api.get('/pictures/icons/:name', named, ({ params }) => drawIcon(bare(params.name)));
  api.get('/pictures/scenes/:name', named, ({ params }, reply) =>
    reply.type('image/jpeg').send(readFileSync(new URL(`data/scenes/${basename(params.name)}`, import.meta.url))),
  );
  api.get('/pictures/logo.svg', opened, () => drawLogo());
  api.get('/pictures/icon.svg', opened, () => drawAppIcon());
}
