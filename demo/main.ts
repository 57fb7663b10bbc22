import { startDemo } from './server.ts';
import { greenBasket, heron } from './shops.ts';

const port = Number(process.env['PORT'] ?? 4200);
const first = await startDemo({ port, ...greenBasket });
const second = await startDemo({ port: port + 1, ...heron });
console.log(`\nGreen Basket is open at ${first.url}\nHeron Market, an American grocer, at ${second.url}`);
