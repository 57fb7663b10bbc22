// Builds the shop, and serves it for both sample retailers with the demo back end.
import { execFileSync } from 'node:child_process';
import { buildShop } from './bundle.mjs';

buildShop();
execFileSync('npx', ['tsx', 'demo/main.ts'], { stdio: 'inherit', shell: process.platform === 'win32' });
