// Installs the packages of the project and, with --tests, Chromium. Runs before any package is installed, so neither
// this file nor what it imports may use one.
import { execFileSync } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { findChromium } from './chromium.mjs';

process.chdir(dirname(dirname(fileURLToPath(import.meta.url))));

const run = (command, ...args) =>
  execFileSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32' });

const [major, minor] = process.versions.node.split('.').map(Number);
if (major < 20 || (major === 20 && minor < 19) || (major === 22 && minor < 12)) {
  console.error(`Node 20.19, 22.12 or newer is needed; this is ${process.versions.node}.`);
  process.exit(1);
}

const installed = 'node_modules/.package-lock.json';
if (!existsSync(installed) || statSync(installed).mtimeMs < statSync('package-lock.json').mtimeMs) {
  run('npm', 'ci', '--no-audit', '--no-fund');
}

if (process.argv.includes('--tests') && !findChromium()) {
  if (process.getuid?.() === 0 && existsSync('/etc/debian_version')) {
    run('apt-get', 'update');
    run('apt-get', 'install', '--yes', '--no-install-recommends', 'chromium-headless-shell');
  } else {
    console.error('The browser tests need Chromium: install it, or name its program in CHROMIUM.');
    process.exit(1);
  }
}
