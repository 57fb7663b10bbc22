import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import JsBarcode from 'jsbarcode';
import { brands } from './brands.ts';
import { packages } from './packages.ts';

/** The host in the URLs of pictures. Each response replaces it with the host to which the request was sent. */
export const HOST = 'http://demo.host';
export const PICTURES = `${HOST}/pictures`;

/** The colour of the first sample retailer. In responses of another retailer, its own colour replaces this one. */
export const GREEN = '#0a7a4b';

/**
 * Returns a drawing from the package of icons. Parses only one line of its file, because the whole file has 100 MB and
 * would take seconds.
 */
function bodyOf(name: string): string {
  file ??= readFileSync(createRequire(import.meta.url).resolve('@iconify-json/fluent-emoji/icons.json'));
  const before = `\n\t\t"${name}": {\n\t\t\t"body": `;
  const at = file.indexOf(before);
  if (at < 0) throw new Error(`There is no drawing "${name}"`);
  const start = at + before.length;
  return JSON.parse(file.toString('utf8', start, file.indexOf('\n', start)).replace(/,$/, '')) as string;
}

let file: Buffer | undefined;
const bodies: Record<string, string> = {};

/**
 * Returns the URL of the bitmap of a drawing. It contains a hash of the drawing, so a changed drawing needs a new
 * bitmap.
 */
export const photographOf = (drawing: string): URL =>
  new URL(`photographs/${createHash('sha1').update(drawing).digest('hex').slice(0, 12)}.webp`, import.meta.url);

/**
 * Returns a drawing as an SVG symbol. "~90~1.5" after its name turns its colours by 90 degrees, and makes it 1.5 times
 * as bright.
 */
function symbol(name: string, id: string): string {
  const [icon, turn, light = '1'] = name.split('~');
  const filter = `hue-rotate(${turn}deg) saturate(${light > '1' ? 1.7 : 1}) brightness(${light})`;
  const style = turn ? ` style="filter:${filter}"` : '';
  return `<symbol id="${id}" viewBox="0 0 32 32"><g${style}>${(bodies[icon] ??= bodyOf(icon))}</g></symbol>`;
}

const place = (id: string, x: number, y: number, size: number, turn = 0) =>
  `<use href="#${id}" x="${x - size / 2}" y="${y - size / 2}" width="${size}" height="${size}"` +
  (turn ? ` transform="rotate(${turn} ${x} ${y})"/>` : '/>');

const shadow = (width: number, y = 180) =>
  `<ellipse cx="100" cy="${y}" rx="${width / 2}" ry="6" fill="#1d2b26" opacity=".1"/>`;

const picture = (content: string, width = 200, height = 200, ground = '#fff') =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" width="${width * 2}" height="${height * 2}">` +
  `<rect width="${width}" height="${height}" fill="${ground}"/>${content}</svg>`;

/** Draws a line of text. With `width`, the text has exactly this width in any font. */
const words = (text: string, x: number, y: number, size: number, colour: string, anchor = 'middle', width = 0) =>
  `<text x="${x}" y="${y + size / 3}" text-anchor="${anchor}" ${width ? `textLength="${width}" lengthAdjust="spacingAndGlyphs" ` : ''}font-family="Open Sans, Arial, sans-serif" ` +
  `font-weight="800" font-size="${size}" fill="${colour}">${text}</text>`;

/** Positions for several pieces of the same product on one picture. */
const arrangements: Record<string, [x: number, y: number, size: number, turn?: number][]> = {
  pile: [
    [66, 84, 84, -14],
    [134, 80, 84, 12],
    [100, 122, 96],
  ],
  punnet: [
    [58, 86, 54, -20],
    [142, 86, 54, 18],
    [84, 66, 54, 8],
    [118, 66, 54, -10],
    [100, 92, 58],
  ],
  eggs: [
    [44, 92, 42],
    [72, 92, 42],
    [100, 92, 42],
    [128, 92, 42],
    [156, 92, 42],
  ],
};

export interface Drawing {
  /** The drawing as written in `products.txt`, such as "tomato" or "jar honey-pot #aa5500". */
  text: string;
  brand: string;
}

/** Draws a product on an area of 200 by 200. If one picture contains several products, each needs its own `key`. */
function product({ text, brand }: Drawing, key = 'a'): string {
  const parts = text.split(' ');
  const colour = parts.at(-1)!.startsWith('#') ? parts.pop()! : (brands[brand]?.[1] ?? '#e9eef0');
  const [shape, name] = parts.length > 1 ? parts : ['', parts[0]];
  const pieces = arrangements[shape]?.map(piece => place(key, ...piece)).join('');
  const pack = packages[shape];
  if (!pack) return symbol(name, key) + shadow(120) + (pieces ?? place(key, 100, 100, 150));

  const [x, y, width] = pack.name ?? [0, 0, 0];
  const size = Math.min(20, (width / brand.length) * 1.65);
  const isDark = pack.isNameOnPanel || isLight(colour);
  const label = [
    pack.panel && `<path d="${pack.panel}" fill="#fff" opacity=".92"/>`,
    pieces ? '' : place(key, ...pack.motif),
    width ? words(brand, x, y, size, isDark ? '#26332e' : '#fff') : '',
  ];
  return [
    symbol(name, key),
    `<linearGradient id="${key}s"><stop stop-color="#fff" stop-opacity=".3"/><stop offset=".35" stop-color="#fff" ` +
      'stop-opacity="0"/><stop offset="1" stop-opacity=".22"/></linearGradient>',
    shadow(130, pack.floor ?? 180),
    pack.behind,
    pieces,
    `<path d="${pack.body}" fill="${colour}"/><path d="${pack.body}" fill="url(#${key}s)"/>`,
    pack.front,
    ...label,
  ]
    .filter(Boolean)
    .join('');
}

function isLight(colour: string): boolean {
  const [red, green, blue] = [1, 3, 5].map(at => parseInt(colour.slice(at, at + 2), 16));
  return red * 0.3 + green * 0.59 + blue * 0.11 > 165;
}

export const drawProduct = (drawing: Drawing) => picture(product(drawing));

/** Draws the product without its package. */
export const drawContent = ({ text }: Drawing) => picture(product({ text: text.split(' ')[1], brand: '' }));

export const isPackage = ({ text }: Drawing) => text.split(' ')[0] in packages && !arrangements[text.split(' ')[0]];

export const drawIcon = (name: string) => picture(symbol(name, 'a') + place('a', 100, 100, 180), 200, 200, 'none');

/** Draws up to three products side by side. */
export function drawGroup(drawings: Drawing[]): string {
  const places = [
    [[100, 100, 1]],
    [
      [62, 100, 0.66],
      [138, 100, 0.66],
    ],
    [
      [48, 84, 0.56],
      [152, 84, 0.56],
      [100, 122, 0.66],
    ],
  ][Math.min(drawings.length, 3) - 1];
  return picture(
    places
      .map(([x, y, size], at) => {
        const corner = `translate(${x - 100 * size} ${y - 100 * size}) scale(${size})`;
        return `<g transform="${corner}">${product(drawings[at], `a${at}`)}</g>`;
      })
      .join(''),
  );
}

/**
 * Draws a heap of drawings on a wide picture that is 200 high. With a title, the heap is on the right and the text on
 * the left.
 */
export function drawScene(ground: string, drawings: string[], title?: string, width = 400): string {
  const more = width - 400;
  const lines = title?.split('\n') ?? [];
  const heap = title
    ? [
        [300, 60, 84],
        [360, 70, 84],
        [270, 126, 100],
        [330, 136, 110],
        [384, 132, 84],
      ]
    : [
        [40, 150, 96],
        [110, 140, 110],
        [190, 146, 120],
        [270, 140, 112],
        [350, 150, 100],
        [150, 100, 84],
        [234, 96, 88],
      ];
  return picture(
    `<g transform="translate(${more * 0.85})"><circle cx="330" cy="110" r="150" fill="#fff" opacity=".25"/>` +
      drawings.map((name, at) => symbol(name, `a${at}`)).join('') +
      heap.map(([x, y, size], at) => place(`a${at % drawings.length}`, x, y, size, (at % 3) * 10 - 10)).join('') +
      `</g><g transform="translate(${more * 0.05} ${-more * 0.1}) scale(${1 + more / 1000})">` +
      lines.map((line, at) => words(line, 20, 128 - 17 * lines.length + 38 * at, 34, '#fff', 'start')).join('') +
      '</g>',
    width,
    200,
    ground,
  );
}

/** Draws rows of small drawings, as a background that may be cut off anywhere. */
export function drawPattern(ground: string, drawings: string[]): string {
  const spots = Array.from({ length: 45 }, (_, at) => {
    const [row, column] = [Math.floor(at / 9), at % 9];
    return place(`a${at % drawings.length}`, column * 50 + (row % 2 ? 0 : 25), row * 50, 28, (at % 3) * 10 - 10);
  });
  return picture(drawings.map((name, at) => symbol(name, `a${at}`)).join('') + spots.join(''), 400, 200, ground);
}

/** Draws an EAN-8 barcode, with the margin that cameras need to read it. */
export function drawBarcode(code: string): string {
  const drawn: { encodings?: { data: string }[] } = {};
  JsBarcode(drawn, code, { format: 'EAN8', flat: true });
  const bars = drawn.encodings!.map(({ data }) => data).join('');
  const paths = [...bars].map((bar, at) => (bar === '1' ? `M${at * 2 + 30} 20h2v110h-2z` : '')).join('');
  const width = bars.length * 2 + 60;
  return picture(`<path d="${paths}"/>${words(code, width / 2, 150, 20, '#000')}`, width, 180);
}

/** The retailer whose logo is drawn. */
interface Owner {
  name?: unknown;
  settings: Record<string, string>;
}

export const drawLogo = ({ name, settings }: Owner) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 230 48" width="460" height="96">${leaf(settings['siteColor'])}` +
  `${words(String(name), 52, 24, 26, `#${settings['siteColor']}`, 'start', 172)}</svg>`;

export const drawAppIcon = ({ settings }: Owner) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 48 48" width="192" height="192">${leaf(settings['siteColor'])}</svg>`;

const leaf = (colour: string) =>
  `<path d="M6 22h36l-4 18q-1 4-5 4H15q-4 0-5-4z" fill="#${colour}"/>` +
  '<path d="M12 22q0-18 24-18 0 18-24 18z" ' +
  'fill="#6cbf4b"/><path d="M13 21Q22 12 32 8" stroke="#fff" stroke-width="1.6" fill="none"/>' +
  '<path d="M16 28l2 10M24 28v10M32 28l-2 10" stroke="#fff" stroke-width="2" stroke-linecap="round"/>';
