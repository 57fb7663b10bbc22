import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { appendFileSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { basename } from 'node:path';
import { brotliCompressSync } from 'node:zlib';
import { minify_sync } from 'terser';

/** Files of the screens that most shoppers open next, without their extension. */
const LIKELY = ['search', 'categories', 'category-products', 'cart-screen'];

/**
 * Builds the shop into dist/shop. The first load becomes one script instead of some seventy. Beware: the build removes
 * calls such as `decodeURI(text)` if their result isn't used, even if the code relies on their exceptions.
 */
export function buildShop() {
  execFileSync('npx', ['ng', 'build', '--stats-json'], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
    env: { ...process.env, NG_BUILD_OPTIMIZE_CHUNKS: 'true' },
  });
  const stats = JSON.parse(readFileSync('dist/shop/stats.json', 'utf8'));
  rmSync('dist/shop/stats.json');
  retryDeferredImports();
  appendFileSync('dist/shop/3rdpartylicenses.txt', licensesOfFontAndPictures());
  writeFileSync('dist/shop/later.json', JSON.stringify(filesToPreload(stats)));
  const first = () => filesOfFirstLoad().map(name => `dist/shop/${name}`);
  first()
    .filter(file => file.endsWith('.js'))
    .forEach(minifyAgain);
  renameScriptsByContent();
  // Compresses the files of the first load in advance, for web servers that can send such files.
  for (const file of first()) writeFileSync(`${file}.br`, brotliCompressSync(readFileSync(file)));
}

/**
 * Minifies a script once more, which makes it 5% smaller. That takes seconds, so it is done only for the first load.
 */
function minifyAgain(file) {
  // Doesn't move functions into their only callers, because they would be created again at every call.
  const compress = { passes: 2, inline: 1, reduce_funcs: false };
  writeFileSync(file, minify_sync(readFileSync(file, 'utf8'), { module: true, compress }).code);
}

const SCRIPT = /[\w.-]+-[\w-]{8}\.js/g;
/**
 * Names of scripts that content blockers don't load. The scripts of analytics keep such names, because shoppers don't
 * miss them.
 */
const SUSPICIOUS = /.*(banner|cookie|promotion|tag|tracking).*(?=-.{8}\.js$)/;
const hash = text => createHash('sha256').update(text).digest('base64url').slice(0, 8);

/**
 * Names each script by a hash of its contents and of the scripts that it refers to, so that browsers can keep unchanged
 * scripts from one release to the next. The names that Angular gives them don't allow that: all scripts import the main
 * one, which contains the names of all others, so nearly all names change with every line of code. Here the others
 * import "main.js" instead, and an import map in the page says which file that is.
 */
function renameScriptsByContent() {
  const isScript = name => name.match(SCRIPT)?.[0] === name;
  const read = name => readFileSync(`dist/shop/${name}`, 'utf8');
  const scripts = new Map(
    readdirSync('dist/shop')
      .filter(isScript)
      .map(name => [name, read(name)]),
  );
  const main = [...scripts.keys()].find(name => name.startsWith('main-'));
  const parts = new Map();
  for (const [name, text] of scripts) {
    const named = (text.match(SCRIPT) ?? []).filter(each => scripts.has(each) && each !== main);
    parts.set(name, { own: hash(text.replace(SCRIPT, each => (scripts.has(each) ? '' : each))), named });
  }
  const hashesOf = (name, seen = new Set()) => {
    if (seen.has(name)) return '';
    seen.add(name);
    const { own, named } = parts.get(name);
    return own + named.map(each => hashesOf(each, seen)).join('');
  };
  const names = new Map(
    [...scripts.keys()].map(name => [
      name,
      name.replace(SUSPICIOUS, 'chunk').replace(/.{8}\.js$/, `${hash(hashesOf(name))}.js`),
    ]),
  );
  const withNewNames = text => text.replace(SCRIPT, each => names.get(each) ?? each);
  for (const name of scripts.keys()) rmSync(`dist/shop/${name}`);
  for (const [name, text] of scripts) {
    writeFileSync(`dist/shop/${names.get(name)}`, withNewNames(text.replaceAll(main, 'main.js')));
  }
  writeFileSync('dist/shop/later.json', withNewNames(read('later.json')));
  const map = `<script type="importmap">{"imports":{"./main.js":"./${names.get(main)}"}}</script>`;
  writeFileSync('dist/shop/index.html', withNewNames(read('index.html')).replace('<!--data-->', `${map}$&`));
}

/**
 * Returns the licenses of the font, the icons and the emoji in the pictures. Angular lists only the licenses of
 * scripts.
 */
function licensesOfFontAndPictures() {
  const read = file => readFileSync(`node_modules/${file}`, 'utf8');
  const entry = (name, license, text) => `Package: ${name}\nLicense: "${license}"\n\n${text}\n\n${'-'.repeat(80)}\n`;
  const drawings = ['@iconify-json/material-symbols', '@iconify-json/fluent-emoji'].map(name => {
    const { author, license } = JSON.parse(read(`${name}/info.json`));
    const where = `The text of this license stands above, with scripts that have the same, and at ${license.url}`;
    return entry(name, license.spdx, `Copyright ${author.name}, ${author.url}\n\n${where}`);
  });
  return entry('@fontsource/open-sans', 'OFL-1.1', read('@fontsource/open-sans/LICENSE')) + drawings.join('');
}

/**
 * Makes the `@defer` blocks of templates load their code by `fetchPart` (`src/app/frame/fetch-part.ts`), which retries
 * until it succeeds.
 */
function retryDeferredImports() {
  let parts = 0;
  for (const file of readdirSync('dist/shop').filter(name => name.endsWith('.js'))) {
    const script = readFileSync(`dist/shop/${file}`, 'utf8');
    const changed = script.replace(/=>\[(,?import\(`[^`]+`\)\.then\([^()]+\))+\]/g, list => {
      parts++;
      return list.replace(/import\(`[^`]+`\)/g, 'fetchPart(()=>$&)');
    });
    if (changed !== script) writeFileSync(`dist/shop/${file}`, changed);
  }
  if (!parts) throw new Error('No @defer blocks were found in the built scripts');
}

/** Returns the names of the scripts and styles that load before the shop appears. */
export function filesOfFirstLoad() {
  const page = readFileSync('dist/shop/index.html', 'utf8');
  return [...new Set([...page.matchAll(/(?:src|href)="([^"]+\.(?:js|css))"/g)].map(([, name]) => name))];
}

/**
 * Files of the screens and dialogs that shoppers open by a link from outside, without their extension.
 * `src/first-requests.ts` says which URL needs which of them.
 */
const LINKED = [
  'search',
  'categories',
  'category-products',
  'specials',
  'special-products',
  'single-product',
  'special-dialog',
  'show-dialog',
  'cart-screen',
  // The English texts of these screens.
  'later-en',
];

/**
 * Returns the files of the screens that aren't in the first load. The app preloads the `likely` ones first, then the
 * `others`. The start page preloads the `linked` ones, which are listed by the names in `LINKED`.
 */
function filesToPreload({ inputs, outputs }) {
  const isImported = ({ kind }) => kind === 'dynamic-import';
  const [main] = Object.keys(outputs).filter(file => outputs[file].entryPoint === 'src/main.ts');
  const screens = Object.keys(inputs)
    .filter(file => file.endsWith('/states.ts'))
    .flatMap(file => inputs[file].imports.filter(isImported).map(({ path }) => basename(path, '.ts')));
  const filesOf = (file, seen) => {
    if (seen.has(file)) return [];
    seen.add(file);
    const needed = outputs[file].imports.filter(({ kind }) => kind === 'import-statement');
    return [file, ...needed.flatMap(({ path }) => filesOf(path, seen))];
  };
  const entries = outputs[main].imports.filter(isImported).map(({ path }) => path);
  const filesFor = (names, seen = new Set([main])) =>
    entries.filter(file => names.includes(file.replace(/-.{8}\.js$/, ''))).flatMap(file => filesOf(file, seen));
  const seen = new Set([main]);
  const linked = LINKED.map(name => [name, filesFor([name])]);
  const files = {
    likely: filesFor(LIKELY, seen),
    others: filesFor(screens, seen),
    linked: Object.fromEntries(linked),
  };
  const isFound = [files.likely, files.others, ...Object.values(files.linked)].every(({ length }) => length);
  if (!isFound) throw new Error('The files of some screens weren’t found among the built scripts');
  return files;
}
