// Builds the shop for the sample retailer and serves it with the stand-in back end.
import { execFileSync } from 'node:child_process';
import { bundle } from './bundle.mjs';

bundle();
execFileSync('npx', ['tsx', 'demo/main.ts'], { stdio: 'inherit', shell: process.platform === 'win32' });
