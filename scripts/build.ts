// Builds the shop for one retailer: npm run build [-- retailers/other.json]
import { createHash } from 'node:crypto';
import { cpSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename } from 'node:path';
import { gzipSync } from 'node:zlib';
import { buildShop, filesOfFirstLoad } from './bundle.mjs';
import { readRetailerOrExit } from './retailer-file.ts';
import { buildInformation, fillStartPage } from './start-page.mjs';

/**
 * The largest compressed size, in KB, of the scripts and styles that load before the shop appears. If they become too
 * large, use `import()` for code that is needed only later.
 */
const FIRST_LOAD_KB = 250;

const file = process.argv[2] ?? 'retailers/demo.json';
const retailer = readRetailerOrExit(file);
const name = basename(file, '.json');
if (name === 'shop') {
  console.error('Give the file another name: dist/shop is the common part of all builds.');
  process.exit(1);
}
const target = `dist/${name}`;

buildShop();
rmSync(target, { recursive: true, force: true });
cpSync('dist/shop', target, { recursive: true });
const page = readFileSync('dist/shop/index.html', 'utf8');
const first = filesOfFirstLoad();
const weight = first.reduce((sum, name) => sum + gzipSync(readFileSync(`dist/shop/${name}`)).length / 1000, 0);
if (!first.length || weight > FIRST_LOAD_KB) {
  console.error(`The first load weighs ${Math.round(weight)} KB; ${FIRST_LOAD_KB} are allowed.`);
  process.exit(1);
}
// The page contains the names of its scripts, which are made from their contents. So each release gets another version,
// and all retailers get the same one.
const version = createHash('sha256').update(page).digest('hex').slice(0, 8);
// If `version` is set, a page that stays open for long looks for a newer release. The phone app doesn't need that,
// because the app store updates it.
const release = retailer.mobileData.appId ? {} : { version };
const data = { ...release, ...retailer, build: buildInformation(version) };
writeFileSync(`${target}/index.html`, fillStartPage(page, data));
console.log(`The shop of ${retailer.title} is in ${target}, version ${version}`);
console.log(`Its first load weighs ${weight.toFixed(1)} KB; ${FIRST_LOAD_KB} are allowed`);
