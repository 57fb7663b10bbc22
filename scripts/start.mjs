// Builds the shop, and serves it for both sample retailers with the demo back end.
import { execFileSync } from 'node:child_process';
import { bundle } from './bundle.mjs';

bundle();
execFileSync('npx', ['tsx', 'demo/main.ts'], { stdio: 'inherit', shell: process.platform === 'win32' });
