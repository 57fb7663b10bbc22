import { execFileSync } from 'node:child_process';
import { readFileSync, readdirSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { buildSync } from 'esbuild';

const icons = new URL('../src/app/frame/icons/first.svg', import.meta.url);
const translations = new URL('../src/app/translations/', import.meta.url);
const shop = new URL('../dist/shop', import.meta.url);
const firstRequests = buildSync({
  entryPoints: [fileURLToPath(new URL('../src/first-requests.ts', import.meta.url))],
  bundle: true,
  minify: true,
  format: 'iife',
  target: 'es2022',
  write: false,
}).outputFiles[0].text;

/**
 * Fills in the start page for one retailer. The data of the retailer and of the build become inline scripts before the
 * app's own script. The page has the right language, title and colour before any script runs.
 */
export function fillStartPage(page, { title, mobileData, build, ...blocks }) {
  const culture = mobileData.retailerCulture;
  // Moves the style sheet below the placeholder, so that the browser paints the placeholder without waiting
  // for the styles.
  const [styles = ''] = page.match(/<link rel="stylesheet"[^>]*>/) ?? [];
  // The file with the texts in the retailer's language. The page preloads it, because the app would request it only
  // when it runs.
  const texts = readdirSync(shop).find(file => file.startsWith(`${culture}-`));
  const { translations: table } = JSON.parse(readFileSync(new URL(`${culture}.json`, translations), 'utf8'));
  const { linked } = JSON.parse(readFileSync(new URL('../dist/shop/later.json', import.meta.url), 'utf8'));
  const translated = value => escapeHtml(table[value.toLowerCase()] ?? value);
  const color = /^[0-9a-f]{6}$/i.test(mobileData.siteMainColor) ? mobileData.siteMainColor : '8AC754';
  const channels = color.match(/../g).map(digits => parseInt(digits, 16));
  const ink = darkenUntilReadable(channels);
  // A bright colour, such as yellow or orange, gets dark text. Darkened for white text, it would look brown. Pale
  // colours are darkened all the same, because the header would hardly stand out from the page.
  const isBright = luminance(channels) > 0.35 && Math.min(...channels) < 160;
  const values = {
    lang: culture,
    dir: ['he', 'ar'].includes(culture) ? 'rtl' : 'ltr',
    hub: mobileData.hubRetailer ? 'hub-child' : '',
    title: escapeHtml(title),
    currency: escapeHtml(mobileData.currencySymbol ?? ''),
    ink,
    ...(isBright ? { ground: `#${color}`, text: '#1d2320' } : { ground: ink, text: '#fff' }),
    icons: readFileSync(icons, 'utf8'),
    offline: translated('No Internet connection'),
    advice: translated('Please enable Internet connection and retry'),
    retry: translated('Retry'),
    styles,
    first: `<script>${firstRequests}</script>`,
    data: [
      ...(texts ? [`<link rel="modulepreload" href="${texts}" />`] : []),
      ...Object.entries({ mobileData, build, linked }).map(([name, value]) => globalAsScript(name, value)),
      ...Object.entries(blocks).map(([name, value]) => globalAsScript(name, value)),
    ].join('\n    '),
  };
  return page.replace(styles, '').replace(/<!--(\w+)-->|%(\w+)%/g, (all, place, name) => values[place ?? name] ?? all);
}

/** Returns the release and the git revision of the build. The app sends them with every request. */
export function buildInformation(release) {
  let git_commit = '0'.repeat(40);
  try {
    git_commit = execFileSync('git', ['rev-parse', 'HEAD'], { encoding: 'utf8', stdio: 'pipe' }).trim();
  } catch {
    // Without a git repository, the revision consists of zeros.
  }
  return { release, git_commit };
}

/** Returns the colour, or a darker shade of it if white text on it would be hard to read. */
function darkenUntilReadable(channels) {
  const shades = [1, 0.87, 0.75, 0.6, 0.45].map(share => channels.map(channel => Math.floor(share * channel)));
  const shade = shades.find(each => 1.05 / (luminance(each) + 0.05) >= 4.5) ?? shades.at(-1);
  return '#' + shade.map(channel => channel.toString(16).padStart(2, '0')).join('');
}

function luminance(channels) {
  const [red, green, blue] = channels.map(channel => (channel / 255) ** 2.2);
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

const escapeHtml = value => value.replace(/[&<>"]/g, sign => `&#${sign.charCodeAt(0)};`);

const globalAsScript = (name, value) =>
  `<script>(window.qv = window.qv || {}).${name} = ${JSON.stringify(value).replace(/</g, '\\u003c')};</script>`;
