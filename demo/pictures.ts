/*
 * Answers requests for pictures under `/pictures/`, either with a drawing made from the state or
 * with a file from the `data` folder. Handlers that return a drawing as a plain string set no
 * content type; the `onSend` hook marks those responses as SVG. `sendPhotograph` stands between
 * the two: it takes a finished drawing and sends a stored bitmap in its place if one exists.
 */
import { existsSync, readFileSync } from 'node:fs';
import { basename } from 'node:path';
import type { FastifyReply } from 'fastify';
import {
  drawAppIcon,
  drawBarcode,
  drawContent,
  drawGroup,
  drawIcon,
  drawLogo,
  drawProduct,
  drawScene,
  photographOf,
} from './data/pictures.ts';
import { type Routes, int, record, text } from './forms.ts';
import type { State } from './state.ts';

const opened = { config: { page: true } };
const named = { ...opened, schema: { params: record({ name: text }) } };
/**
 * Removes only the last extension: "12.svg" becomes "12", and a name without one stays as it is.
 */
const withoutExtension = (file: string) => file.replace(/\.\w+$/, '');

/**
 * Shows at most the first three products of the offer. Each of them needs an entry in `drawings`.
 */
export const drawOffer = (
  { products }: { products: { id: number }[] },
  { drawings }: Pick<State, 'drawings'>,
): string => drawGroup(products.slice(0, 3).map(({ id }) => drawings.get(id)!));

export const drawRecipe = ({ drawings }: { drawings: string[] }): string => drawScene('#f3efe6', drawings);

/**
 * Sends the bitmap that `scripts/scenes.ts` has made of a drawing, because phones display it much faster. Sends the
 * drawing itself if there is none.
 */
function sendPhotograph(drawing: string, reply: FastifyReply): FastifyReply {
  // The file is found by the drawing itself, not by an id, so the drawing is made even when the
  // bitmap is sent.
  const file = photographOf(drawing);
  return existsSync(file) ? reply.type('image/webp').send(readFileSync(file)) : reply.send(drawing);
}

/** Adds the routes of the shop's own pictures. Some are drawn for each request, others are stored as files. */
export function pictureRoutes(api: Routes, state: State): void {
  const { drawings, specials, coupons, recipes } = state;
  // The hook also runs for other routes, hence the check of the address. Only successful responses
  // may be cached, for 86400 seconds, which is one day. A type that already starts with "image",
  // such as that of a bitmap, is kept.
  api.addHook('onSend', async (request, reply) => {
    if (request.url.startsWith('/pictures/') && reply.statusCode === 200) {
      reply.header('cache-control', 'max-age=86400');
      if (!/^image/.test(String(reply.getHeader('content-type')))) reply.type('image/svg+xml');
    }
  });
  // The size is only part of the address: every size gets the same picture.
  api.get(
    '/pictures/products/:id/:size',
    { ...opened, schema: { params: record({ id: int, size: text }) } },
    ({ params }, reply) => sendPhotograph(drawProduct(drawings.get(params.id)!), reply),
  );
  api.get(
    '/pictures/contents/:id/:size',
    { ...opened, schema: { params: record({ id: int, size: text }) } },
    ({ params }) => drawContent(drawings.get(params.id)!),
  );
  // The requested extension doesn't matter: "7.png" reads `7.webp`. `basename` drops any folders
  // from the name.
  api.get(
    '/pictures/sides/:size/:name',
    { ...opened, schema: { params: record({ size: text, name: text }) } },
    ({ params }, reply) =>
      reply
        .type('image/webp')
        .send(readFileSync(new URL(`data/sides/${withoutExtension(basename(params.name))}.webp`, import.meta.url))),
  );
  api.get('/pictures/specials/:name', named, ({ params }, reply) => {
    // Specials come first, so a special wins over a coupon with the same id.
    const offer = [...specials, ...coupons].find(
      ({ special }) => special.id === Number(withoutExtension(params.name)),
    )!;
    return sendPhotograph(drawOffer(offer, state), reply);
  });
  api.get('/pictures/recipes/:name', named, ({ params }, reply) =>
    sendPhotograph(drawRecipe(recipes.find(({ id }) => id === Number(withoutExtension(params.name)))!), reply),
  );
  api.get('/pictures/icons/:name', named, ({ params }, reply) =>
    sendPhotograph(drawIcon(withoutExtension(params.name)), reply),
  );
  // Here the name keeps its extension, so it must match the stored file's name in full.
  api.get('/pictures/scenes/:name', named, ({ params }, reply) =>
    reply.type('image/jpeg').send(readFileSync(new URL(`data/scenes/${basename(params.name)}`, import.meta.url))),
  );
  // The barcode on a shopping cart in a branch.
  api.get('/pictures/cart.svg', opened, () => drawBarcode('1007000'));
  api.get('/pictures/logo.svg', opened, (_, reply) => sendPhotograph(drawLogo(state.retailer), reply));
  api.get('/pictures/icon.svg', opened, () => drawAppIcon(state.retailer));
}
