import { readFileSync } from 'node:fs';
import { type Browser, type Page, chromium } from '@playwright/test';
import { findChromium } from './chromium.mjs';

/** A page to draw pictures on. They begin with the style, which brings the fonts of their words. */
export async function openDrawingPage(): Promise<{ browser: Browser; page: Page; style: string }> {
  const fonts = ['latin', 'hebrew'].map(script => {
    const name = `node_modules/@fontsource/open-sans/files/open-sans-${script}-800-normal.woff2`;
    return `@font-face { font-family: ${script}; src: url(data:font/woff2;base64,${readFileSync(name, 'base64')}) }`;
  });
  const style = `<style>body { margin: 0 } svg { display: block } text { font-family: latin, hebrew } ${fonts.join(' ')}</style>`;
  const browser = await chromium.launch({ executablePath: findChromium() });
  return { browser, page: await browser.newPage({ viewport: { width: 800, height: 400 } }), style };
}
