// Builds the shop for one retailer: npm run build [-- retailers/other.json]
import { createHash } from 'node:crypto';
import { cpSync, existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename } from 'node:path';
import { gzipSync } from 'node:zlib';
import { bundle, firstLoad } from './bundle.mjs';
import { buildInformation, fillStartPage } from './start-page.mjs';

/** What scripts and styles may weigh before the shop shows, compressed. What is for later belongs behind `import()`. */
const FIRST_LOAD_KB = 250;

const file = process.argv[2] ?? 'retailers/demo.json';
const retailer = JSON.parse(readFileSync(file, 'utf8'));
const name = basename(file, '.json');
const target = `dist/${name}`;

/** Without these the page would stay blank, or look and speak otherwise than meant. */
function faults({ title, mobileData = {} }) {
  const { apiUrl, companyDetails, retailerId, retailerCulture, siteMainColor } = mobileData;
  const isAddress = typeof apiUrl === 'string' && URL.canParse(apiUrl, 'https://shop.example');
  return [
    name === 'shop' && 'Give the file another name: dist/shop is where every build begins.',
    !title && '"title" is missing: the name of the shop.',
    !Number.isInteger(retailerId) && '"mobileData.retailerId" must be the number that the back end knows.',
    !existsSync(`src/app/translations/${retailerCulture}.json`) &&
      '"mobileData.retailerCulture" must be a language of src/app/translations, such as "en".',
    siteMainColor &&
      !/^[\da-f]{6}$/i.test(siteMainColor) &&
      '"mobileData.siteMainColor" must be six hexadecimal digits, such as "0A7A4B".',
    apiUrl && !isAddress && '"mobileData.apiUrl" must be the address of the back end.',
    !companyDetails?.apiRootDomain &&
      '"mobileData.companyDetails.apiRootDomain" is missing: the domain of the back end’s maker.',
  ].filter(Boolean);
}

const found = faults(retailer);
if (found.length) {
  console.error(`${file}:\n${found.join('\n')}`);
  process.exit(1);
}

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
// The page names its scripts by what is in them, so every release differs by itself, and is one for all retailers.
const version = createHash('sha256').update(page).digest('hex').slice(0, 8);
// With it, a page that stays open for long looks for a newer release; a phone's store sees to that itself.
const release = retailer.mobileData.appId ? {} : { version };
const data = { ...release, ...retailer, build: buildInformation(version) };
writeFileSync(`${target}/index.html`, fillStartPage(page, data));
console.log(`The shop of ${retailer.title} is in ${target}, version ${version}`);
