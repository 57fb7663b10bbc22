import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { brands } from './brands.ts';
import { packages } from './packages.ts';

/** Where the pictures lie. The host becomes the one that the app asked. */
export const HOST = 'http://demo.host';
export const PICTURES = `${HOST}/pictures`;

const { icons }: { icons: Record<string, { body: string }> } = JSON.parse(
  readFileSync(createRequire(import.meta.url).resolve('@iconify-json/fluent-emoji/icons.json'), 'utf8'),
);

/** The drawing of that name; "~90" turns its colours by so many degrees. */
function drawing(name: string): string {
  const [icon, turn] = name.split('~');
  if (!icons[icon]) throw new Error(`There is no drawing "${icon}"`);
  const style = turn ? ` style="filter:hue-rotate(${turn}deg)"` : '';
  return `<symbol id="m" viewBox="0 0 32 32"><g${style}>${icons[icon].body}</g></symbol>`;
}

const place = (x: number, y: number, size: number, turn = 0) =>
  `<use href="#m" x="${x - size / 2}" y="${y - size / 2}" width="${size}" height="${size}"` +
  (turn ? ` transform="rotate(${turn} ${x} ${y})"/>` : '/>');

const shadow = (width: number, y = 180) =>
  `<ellipse cx="100" cy="${y}" rx="${width / 2}" ry="6" fill="#1d2b26" opacity=".1"/>`;

const picture = (content: string, width = 200, height = 200) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" width="${width * 2}" height="${height * 2}">` +
  `<rect width="${width}" height="${height}" fill="#fff"/>${content}</svg>`;

/** Several pieces of the same, as they lie in the shop. */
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

/** Draws what the products' list says, such as "tomato" or "jar honey-pot #aa5500". */
export function drawProduct(text: string, brand: string): string {
  const words = text.split(' ');
  const colour = words.at(-1)!.startsWith('#') ? words.pop()! : (brands[brand]?.[1] ?? '#e9eef0');
  const [shape, name] = words.length > 1 ? words : ['', words[0]];
  const pieces = arrangements[shape]?.map(piece => place(...piece)).join('');
  const pack = packages[shape];
  if (!pack) return picture(drawing(name) + shadow(120) + (pieces ?? place(100, 100, 150)));

  const shade =
    '<linearGradient id="s"><stop stop-color="#fff" stop-opacity=".3"/><stop offset=".35" stop-color="#fff" ' +
    'stop-opacity="0"/><stop offset="1" stop-opacity=".22"/></linearGradient>';
  return picture(
    [
      drawing(name),
      shade,
      shadow(130, shape === 'wrap' ? 140 : shape === 'tray' ? 162 : 180),
      pack.behind,
      pieces,
      `<path d="${pack.body}" fill="${colour}"/><path d="${pack.body}" fill="url(#s)"/>`,
      pack.panel && `<path d="${pack.panel}" fill="#fff" opacity=".92"/>`,
      pieces ? '' : place(...pack.motif),
      pack.front,
      pack.name && brandName(brand, pack.name, isLight(colour) || (shape === 'jar' || shape === 'bottle' || shape === 'wine')),
    ].join(''),
  );
}

function brandName(brand: string, [x, y, width]: [number, number, number], dark: boolean): string {
  const size = Math.min(20, Math.round((width / brand.length) * 1.65));
  return (
    `<text x="${x}" y="${y + size / 3}" text-anchor="middle" font-family="Open Sans, Arial, sans-serif" ` +
    `font-weight="800" font-size="${size}" fill="${dark ? '#26332e' : '#fff'}">${brand}</text>`
  );
}

function isLight(colour: string): boolean {
  const [red, green, blue] = [1, 3, 5].map(at => parseInt(colour.slice(at, at + 2), 16));
  return red * 0.3 + green * 0.59 + blue * 0.11 > 165;
}
