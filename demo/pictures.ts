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

const scenes: Record<string, Parameters<typeof drawScene>> = {
  market: ['#dcefe2', ['tomato', 'lemon', 'broccoli', 'eggplant', 'red-apple']],
  breakfast: ['#fdeccb', ['croissant', 'glass-of-milk', 'strawberry', 'hot-beverage', 'egg']],
  dinner: ['#f7dcd3', ['spaghetti', 'tomato', 'cheese-wedge', 'wine-glass', 'herb']],
  fresh: ['#0a7a4b', ['strawberry', 'tangerine', 'broccoli', 'tomato'], 'Just picked', 'נקטף הבוקר'],
  specials: ['#c2410c', ['shopping-bags', 'chocolate-bar', 'cup-with-straw', 'popcorn'], 'This week', 'מבצעי השבוע'],
  barbecue: ['#7f1d1d', ['meat-on-bone', 'hamburger', 'hot-dog', 'bell-pepper'], 'Barbecue −15%', 'הכול למנגל'],
  'no-waste': ['#4d7c0f', ['carrot', 'potato', 'banana', 'bread'], 'Too good to waste', 'חבל לזרוק'],
  coffee: ['#5b3a29', ['hot-beverage', 'cookie', 'croissant'], 'Coffee time', 'זמן קפה'],
};

const opened = { config: { page: true } };
const named = { ...opened, schema: { params: record({ name: text }) } };
const bare = (file: string) => file.replace(/\.\w+$/, '');

/** Everything that the shop shows is drawn when asked for, and scales to the size that the app wants. */
export function pictureRoutes(api: Routes, { drawings, specials, coupons, recipes }: State): void {
  api.addHook('onSend', async (request, reply) => {
    if (request.url.startsWith('/pictures/') && reply.statusCode === 200) {
      reply.header('content-type', 'image/svg+xml').header('cache-control', 'max-age=86400');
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
  api.get('/pictures/scenes/:name', named, ({ params }) => drawScene(...scenes[bare(params.name)]));
  api.get('/pictures/logo.svg', opened, () => drawLogo());
  api.get('/pictures/icon.svg', opened, () => drawAppIcon());
}
