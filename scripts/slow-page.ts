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

/** A time in milliseconds, and how many times as long as a fixed piece of work in the same page it took. */
export interface Timed {
  ms: number;
  multiple: number;
}

export const sayTime = (what: string, { ms, multiple }: Timed): void =>
  say(what, `${ms.toFixed(ms < 10 ? 1 : 0).padStart(5)} ms ${multiple.toFixed(2).padStart(7)} x`);

/** Times something in a page. The fixed piece of work is done before and after it, since the machine may slow down. */
export async function timed(page: Page, measure: () => Promise<number>): Promise<Timed> {
  const before = await fixedWork(page);
  const ms = await measure();
  return { ms, multiple: (2 * ms) / (before + (await fixedWork(page))) };
}

/** How long the page takes now for what never changes: some 15 ms on a good machine that isn't slowed. */
const fixedWork = (page: Page): Promise<number> =>
  page.evaluate(() => {
    const start = performance.now();
    for (let round = 0; round < 10; round++) {
      const records = Array.from({ length: 3000 }, (_, id) => ({ id, name: `product ${(id * 7919) % 3001}` }));
      records.sort((a, b) => (a.name < b.name ? -1 : 1));
      JSON.parse(JSON.stringify(records));
    }
    return performance.now() - start;
  });

export function medianTime(times: Timed[]): Timed {
  return { ms: median(times.map(({ ms }) => ms)), multiple: median(times.map(({ multiple }) => multiple)) };
}

/** What the browser counts of a page. Times are its main thread's own, in milliseconds, whatever else the machine does. */
export async function counts(client: CDPSession): Promise<Record<string, number>> {
  const { metrics } = await client.send('Performance.getMetrics');
  return Object.fromEntries(metrics.map(({ name, value }) => [name, /Duration/.test(name) ? value * 1000 : value]));
}

export const median = (values: number[]): number => values.sort((a, b) => a - b)[Math.floor(values.length / 2)];
