/**
 * Records the sample retailer's video into demo/data/video, as shops stream theirs: npx tsx scripts/video.ts
 * A few seconds of one of its pictures, moving slowly.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { drawScene } from '../demo/data/pictures.ts';
import { openDrawingPage } from './drawing-page.ts';

const SECONDS = 6;
const FOLDER = new URL('../demo/data/video/', import.meta.url);

const { browser, page, style } = await openDrawingPage();
await page.setContent(style + drawScene('#dcefe2', ['strawberry', 'tangerine', 'broccoli', 'tomato', 'lemon']));
const still = await page.screenshot({ type: 'jpeg', quality: 78 });
// What tsx leaves in functions that run in the page.
await page.evaluate('globalThis.__name = each => each');
const recorded = await page.evaluate(
  async ({ picture, seconds }) => {
    const image = Object.assign(new Image(), { src: `data:image/jpeg;base64,${picture}` });
    await image.decode();
    const canvas = Object.assign(document.createElement('canvas'), { width: 960, height: 480 });
    const brush = canvas.getContext('2d')!;
    const recorder = new MediaRecorder(canvas.captureStream(24), {
      mimeType: 'video/mp4;codecs=avc1.42E01E',
      videoBitsPerSecond: 900_000,
    });
    const pieces: Blob[] = [];
    recorder.ondataavailable = ({ data }) => pieces.push(data);
    const stopped = new Promise(resolve => (recorder.onstop = resolve));
    const start = performance.now();
    // It comes nearer and goes back again, so that its end meets its start.
    const draw = () => {
      const passed = (performance.now() - start) / 1000 / seconds;
      const size = 1.08 - 0.08 * Math.cos(2 * Math.PI * passed);
      brush.drawImage(image, 480 - 480 * size, 240 - 240 * size, 960 * size, 480 * size);
      if (passed < 1) requestAnimationFrame(draw);
      else recorder.stop();
    };
    draw();
    recorder.start();
    await stopped;
    const bytes = new Uint8Array(await new Blob(pieces).arrayBuffer());
    return Array.from(bytes);
  },
  { picture: still.toString('base64'), seconds: SECONDS },
);
await browser.close();

/** All before the first "moof" tells how to read the rest. */
const file = Buffer.from(recorded);
const start = file.indexOf('moof') - 4;
mkdirSync(FOLDER, { recursive: true });
writeFileSync(new URL('still.jpg', FOLDER), still);
writeFileSync(new URL('head.mp4', FOLDER), file.subarray(0, start));
writeFileSync(new URL('body.mp4', FOLDER), file.subarray(start));
writeFileSync(
  new URL('list.m3u8', FOLDER),
  `#EXTM3U
#EXT-X-VERSION:7
#EXT-X-TARGETDURATION:${SECONDS + 1}
#EXT-X-PLAYLIST-TYPE:VOD
#EXT-X-MAP:URI="head.mp4"
#EXTINF:${SECONDS},
body.mp4
#EXT-X-ENDLIST
`,
);
