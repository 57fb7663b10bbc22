/**
 * Draws a tin of tomatoes from all sides into demo/data/sides, as a photographer's turntable would show it:
 * npx tsx scripts/sides.ts
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { drawIcon } from '../demo/data/pictures.ts';
import { SIDES } from '../demo/data/products.ts';
import { openDrawingPage } from './drawing-page.ts';

const line = (y: number, name: string, value: string) =>
  `<text x="14" y="${y}">${name}</text><text x="226" y="${y}" text-anchor="end">${value}</text><path d="M14 ${y + 8}h212" stroke="#fff" stroke-opacity=".5"/>`;
const BARS = [6, 12, 22, 27, 38, 44, 50, 62, 68, 79, 84, 96, 102, 112, 118];

/** All that is printed on the tin, from its back round to its back. */
const label = `<svg xmlns="http://www.w3.org/2000/svg" width="1104" height="396" fill="#fff" font-weight="800">
  <rect width="1104" height="396" fill="#b3261e"/>
  <path d="M0 0h1104v20H0zM0 376h1104v20H0z" fill="#f2c230"/>
  <text x="552" y="84" font-size="56" text-anchor="middle">Casa Lucia</text>
  <circle cx="552" cy="230" r="124"/>
  <svg x="446" y="116" width="212" height="212" viewBox="0 0 400 400">${drawIcon('tomato')}</svg>
  <g transform="translate(760)" font-size="30">
    <text y="90">Peeled</text><text y="126">tomatoes</text>
    <text y="196">עגבניות</text><text y="232">קלופות</text><text y="326" font-size="44">400 g</text>
  </g>
  <g transform="translate(110 80)" font-size="20">
    <text x="14" font-size="26">Nutrition / 100 g</text>
    ${line(50, 'Energy', '21 kcal')}${line(90, 'Fat', '0.2 g')}${line(130, 'Sugars', '3.5 g')}
    ${line(170, 'Protein', '1.2 g')}${line(210, 'Salt', '0.1 g')}
  </g>
  <g transform="translate(960 130)">
    <rect width="130" height="120"/>
    ${BARS.map((x, at) => `<rect x="${x}" y="10" width="${2 + (at % 3) * 2}" height="100" fill="#111"/>`).join('')}
  </g>
</svg>`;

const { browser, page, style } = await openDrawingPage();
await page.setViewportSize({ width: 1104, height: 396 });
await page.setContent(style + label);
await page.evaluate(() => document.fonts.ready);
await page.evaluate('globalThis.__name = each => each');
const strip = `data:image/png;base64,${(await page.screenshot()).toString('base64')}`;
const frames = await page.evaluate(turnTin, { strip, count: SIDES });
const folder = new URL('../demo/data/sides/', import.meta.url);
mkdirSync(folder, { recursive: true });
for (const [at, frame] of frames.entries()) {
  writeFileSync(new URL(`${at}.webp`, folder), Buffer.from(frame.split(',')[1], 'base64'));
}
await browser.close();

/** Wraps the label round a tin and photographs it from all sides. Runs in the page. */
async function turnTin({ strip, count }: { strip: string; count: number }): Promise<string[]> {
  const label = new Image();
  label.src = strip;
  await label.decode();
  const canvas = Object.assign(document.createElement('canvas'), { width: 480, height: 480 });
  const context = canvas.getContext('2d')!;
  const [middle, radius, top, height, tilt] = [240, 136, 72, 330, 26];
  const oval = (y: number, size: number, fill: string | CanvasGradient) => {
    context.fillStyle = fill;
    context.beginPath();
    context.ellipse(middle, y, radius * size, tilt * size, 0, 0, 2 * Math.PI);
    context.fill();
  };
  const across = (...stops: [number, string][]) => {
    const gradient = context.createLinearGradient(middle - radius, 0, middle + radius, 0);
    for (const stop of stops) gradient.addColorStop(...stop);
    return gradient;
  };
  const metal = across([0, '#7d868d'], [0.3, '#f4f6f7'], [0.6, '#b9c1c7'], [1, '#6f787f']);
  return Array.from({ length: count }, (_, frame) => {
    const turn = ((frame + 1) / count) * 2 * Math.PI;
    context.fillStyle = '#fff';
    context.fillRect(0, 0, 480, 480);
    context.filter = 'blur(8px)';
    oval(top + height + 6, 1.04, '#1d2b2655');
    context.filter = 'none';
    oval(top + height, 1, metal);
    for (let x = -radius; x < radius; x++) {
      const angle = Math.asin((x + 0.5) / radius);
      const from = ((((angle + turn) / (2 * Math.PI) + 0.5) % 1) + 1) % 1;
      const bend = tilt * Math.cos(angle);
      context.fillStyle = metal;
      context.fillRect(middle + x, top + bend, 1, height);
      const width = Math.min(12, label.width / (2 * Math.PI * radius * Math.cos(angle)));
      context.drawImage(
        label,
        Math.min(from * label.width, label.width - width),
        0,
        width,
        label.height,
        middle + x,
        top + bend + 12,
        1,
        height - 24,
      );
    }
    context.globalCompositeOperation = 'source-atop';
    context.fillStyle = across(
      [0, '#0008'],
      [0.2, '#0000'],
      [0.32, '#fff6'],
      [0.45, '#fff0'],
      [0.75, '#0001'],
      [1, '#0009'],
    );
    context.beginPath();
    context.ellipse(middle, top, radius, tilt, 0, Math.PI, 0, true);
    context.ellipse(middle, top + height, radius, tilt, 0, 0, Math.PI);
    context.fill();
    oval(top, 1, metal);
    oval(top + 2, 0.93, '#c9d0d5');
    oval(top + 3, 0.86, '#e3e8eb');
    context.strokeStyle = '#8d969d';
    context.lineWidth = 5;
    context.beginPath();
    context.ellipse(middle - 70 * Math.sin(turn), top + 3 + 13 * Math.cos(turn), 26, 7, 0, 0, 2 * Math.PI);
    context.stroke();
    return canvas.toDataURL('image/webp', 0.8);
  });
}
