import { type clubs, withClubs } from './data/clubs.ts';
import { startDemo } from './server.ts';

const { PORT = 4200, CLUBS } = process.env;
const names = CLUBS?.split(',') as (keyof typeof clubs)[] | undefined;
const { url } = await startDemo({
  port: Number(PORT),
  settings: { discountClubActive: true },
  retailer: names && withClubs(...names),
});
console.log(`\nThe shop is open at ${url}`);
