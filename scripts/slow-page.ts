import type { Browser, CDPSession, Page } from '@playwright/test';

/** A phone's page on a processor slowed so many times. */
export async function slowPage(browser: Browser, rate: number): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 }, hasTouch: true });
  const client = await page.context().newCDPSession(page);
  await client.send('Emulation.setCPUThrottlingRate', { rate });
  // What tsx leaves in functions that run in the page.
  await page.addInitScript('globalThis.__name = each => each');
  return page;
}

export const say = (what: string, value: string): void => console.log(`${what.padEnd(42)}${value}`);

/** What the browser counts of a page. Times are its main thread's own, in milliseconds, whatever else the machine does. */
export async function counts(client: CDPSession): Promise<Record<string, number>> {
  const { metrics } = await client.send('Performance.getMetrics');
  return Object.fromEntries(metrics.map(({ name, value }) => [name, /Duration/.test(name) ? value * 1000 : value]));
}

export const median = (values: number[]): number => values.sort((a, b) => a - b)[Math.floor(values.length / 2)];
