// Builds the shop, and serves it for both sample retailers with the demo back end.
import { spawnSync } from 'node:child_process';
import { buildShop } from './bundle.mjs';

buildShop();
const { status } = spawnSync('npx', ['tsx', 'demo/main.ts'], {
  stdio: 'inherit',
  shell: process.platform === 'win32',
});
process.exitCode = status ?? 1;
