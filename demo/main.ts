import { type DemoOptions, startDemo } from './server.ts';
import { greenBasket, heron } from './shops.ts';

const start = (port: number, shop: DemoOptions) =>
  startDemo({ port, ...shop }).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'EADDRINUSE') throw error;
    console.error(`\nThe port ${port} is in use. Choose another one, for example with PORT=${port + 2} npm start`);
    process.exit(1);
  });

const port = Number(process.env['PORT'] ?? 4200);
const first = await start(port, greenBasket);
const second = await start(port + 1, heron);
console.log(`\nGreen Basket is open at ${first.url}\nHeron Market, an American grocer, at ${second.url}`);
