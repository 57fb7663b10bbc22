import { writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import JsBarcode from 'jsbarcode';
import { findChromium } from '../scripts/chromium.mjs';
import { createState } from '../demo/state.ts';
import { expect, test } from './shop.ts';

const [wanted] = createState({}).products;

/** Writes a video of a barcode for the browser's fake camera. Returns the path of the file. */
function writeBarcodeVideo(code: string): string {
  const drawn: { encodings?: { data: string }[] } = {};
  JsBarcode(drawn, code, { format: 'EAN13', flat: true });
  const bars = drawn.encodings!.map(({ data }) => data).join('');
  const [width, height, bar] = [640, 480, 4];
  const start = (width - bars.length * bar) / 2;
  const row = Uint8Array.from({ length: width }, (_, x) => (bars[Math.floor((x - start) / bar)] === '1' ? 16 : 235));
  const picture = Buffer.concat([...Array<Uint8Array>(height).fill(row), Buffer.alloc((width * height) / 2, 128)]);
  const frame = Buffer.concat([Buffer.from('FRAME\n'), picture]);
  const file = join(tmpdir(), `barcode-${process.pid}.y4m`);
  writeFileSync(file, Buffer.concat([Buffer.from(`YUV4MPEG2 W${width} H${height} F10:1 C420\n`), frame, frame]));
  return file;
}

test.use({
  mobileData: { hasFourItemFooter: true },
  launchOptions: {
    executablePath: findChromium(),
    args: [
      '--use-fake-ui-for-media-stream',
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-video-capture=${writeBarcodeVideo(wanted.barcode)}`,
    ],
  },
});

test('scanning a barcode with the camera opens the product', async ({ page }) => {
  await page.goto('/specials');
  await page.locator('app-footer').getByText('Scanner').click();
  await expect(page.getByRole('dialog')).toContainText(wanted.names[2].long);
  await expect(page).toHaveURL(/\/specials\?catalogProduct/);
});

test('closing the barcode scanner turns the camera off', async ({ page }) => {
  // The first time, the camera shows a black picture, so that no barcode is found. The second time, it is refused.
  await page.addInitScript(() => {
    const { mediaDevices } = navigator;
    const ask = mediaDevices.getUserMedia.bind(mediaDevices);
    mediaDevices.getUserMedia = async wishes => {
      if ('track' in window) throw new DOMException('Permission denied', 'NotAllowedError');
      const stream = await ask(wishes);
      const [track] = stream.getVideoTracks();
      track.enabled = false;
      Object.assign(window, { track });
      return stream;
    };
  });
  await page.goto('/');
  await page.locator('app-footer').getByText('Specials').click();
  await expect(page).toHaveURL(/\/specials$/);
  const scan = page.locator('app-footer').getByText('Scanner');
  const camera = page.getByRole('dialog', { name: 'Scan barcode' });
  const isOn = () => page.evaluate(() => (window as unknown as { track?: MediaStreamTrack }).track?.readyState);
  await scan.click();
  await expect.poll(isOn).toBe('live');
  await page.goBack();
  await expect(camera).toBeHidden();
  await expect.poll(isOn).toBe('ended');
  await expect(page).toHaveURL(/\/specials$/);
  await scan.click();
  await expect(page.getByRole('alertdialog')).toContainText('Green Basket needs the camera');
  await expect(camera).toBeHidden();
});
