import { startDemo } from './server.ts';

const { url } = await startDemo({ port: Number(process.env['PORT'] ?? 4200) });
console.log(`\nThe shop is open at ${url}`);
