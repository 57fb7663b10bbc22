// Builds the shop for the sample retailer and serves it with the stand-in back end.
import { execFileSync } from 'node:child_process';

const run = (...args) => execFileSync('npx', args, { stdio: 'inherit', shell: process.platform === 'win32' });
run('ng', 'build');
run('tsx', 'demo/main.ts');
