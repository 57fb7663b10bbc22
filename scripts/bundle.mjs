import { execFileSync } from 'node:child_process';
import { readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { basename } from 'node:path';
import { brotliCompressSync } from 'node:zlib';
import { minify_sync } from 'terser';

/** The screens that most shoppers open next, by the name of their file. */
const LIKELY = ['search', 'categories', 'category-products', 'cart'];

/**
 * Builds the shop into dist/shop, its first load as one script instead of some seventy. On the way, calls such as
 * `JSON.parse(text)` or `decodeURI(text)` whose answer nobody uses are taken out, even where they were to throw.
 */
export function bundle() {
  execFileSync('npx', ['ng', 'build', '--stats-json'], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
    env: { ...process.env, NG_BUILD_OPTIMIZE_CHUNKS: 'true' },
  });
  const stats = JSON.parse(readFileSync('dist/shop/stats.json', 'utf8'));
  rmSync('dist/shop/stats.json');
  fetchPartsAgain();
  writeFileSync('dist/shop/later.json', JSON.stringify(filesForLater(stats)));
  for (const file of firstLoad().map(name => `dist/shop/${name}`)) {
    if (file.endsWith('.js')) packAgain(file);
    // For web servers that send such a file instead of compressing at each visit.
    writeFileSync(`${file}.br`, brotliCompressSync(readFileSync(file)));
  }
}

/**
 * Packed once more, a script is a twentieth lighter. That takes seconds, so only the first load is. The file keeps its
 * name: a change here alone doesn't reach the browsers that have it.
 */
function packAgain(file) {
  // Functions stay where they are: moved into their callers, they would be made anew at every call.
  const compress = { passes: 2, inline: 1, reduce_funcs: false };
  writeFileSync(file, minify_sync(readFileSync(file, 'utf8'), { module: true, compress }).code);
}

/** What templates put off is fetched by `fetchPart` (`src/app/frame/fetch-part.ts`), which doesn't give up. */
function fetchPartsAgain() {
  let parts = 0;
  for (const file of readdirSync('dist/shop').filter(name => name.endsWith('.js'))) {
    const script = readFileSync(`dist/shop/${file}`, 'utf8');
    const changed = script.replace(/=>\[(,?import\(`[^`]+`\)\.then\([^()]+\))+\]/g, list => {
      parts++;
      return list.replace(/import\(`[^`]+`\)/g, 'fetchPart(()=>$&)');
    });
    if (changed !== script) writeFileSync(`dist/shop/${file}`, changed);
  }
  if (!parts) throw new Error('The parts that templates put off weren’t found');
}

/** The scripts and styles that must be there before the shop shows. */
export function firstLoad() {
  const page = readFileSync('dist/shop/index.html', 'utf8');
  return [...new Set([...page.matchAll(/(?:src|href)="([^"]+\.(?:js|css))"/g)].map(([, name]) => name))];
}

/** What links lead to: `src/first-requests.ts` says which address needs which. */
const LINKED = [
  'search',
  'categories',
  'category-products',
  'specials',
  'special-products',
  'single-product',
  'special-dialog',
  'open-dialog',
  'cart',
  // The texts of all of them.
  'later-en',
];

/**
 * The files of the screens that aren't in the first load: for the app to fetch ahead, the likely ones and the rest; for
 * the start page, those that links lead to, by name.
 */
function filesForLater({ inputs, outputs }) {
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
  if (!isFound) throw new Error('The screens’ files weren’t found');
  return files;
}
