// Builds the shop for one retailer: npm run build [-- retailers/other.json]
import { cpSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename } from 'node:path';
import { gzipSync } from 'node:zlib';
import { bundle, firstLoad } from './bundle.mjs';
import { buildInformation, fillStartPage } from './start-page.mjs';

/** What scripts and styles may weigh before the shop shows, compressed. What is for later belongs behind `import()`. */
const FIRST_LOAD_KB = 250;

const file = process.argv[2] ?? 'retailers/demo.json';
const retailer = JSON.parse(readFileSync(file, 'utf8'));
const { version } = JSON.parse(readFileSync('package.json', 'utf8'));
const target = `dist/${basename(file, '.json')}`;

bundle();
rmSync(target, { recursive: true, force: true });
cpSync('dist/shop', target, { recursive: true });
const page = readFileSync('dist/shop/index.html', 'utf8');
const first = firstLoad();
const weight = first.reduce((sum, name) => sum + gzipSync(readFileSync(`dist/shop/${name}`)).length / 1000, 0);
if (!first.length || weight > FIRST_LOAD_KB) {
  console.error(`The first load weighs ${Math.round(weight)} KB; ${FIRST_LOAD_KB} are allowed.`);
  process.exit(1);
}
// With it, a page that stays open for long looks for a newer release; a phone's store sees to that itself.
const release = retailer.mobileData.appId ? {} : { version };
const data = { ...release, ...retailer, build: buildInformation(version) };
writeFileSync(`${target}/index.html`, fillStartPage(page, data));
console.log(`The shop of ${retailer.title} is in ${target}`);
