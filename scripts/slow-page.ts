import type { Browser, CDPSession, Page } from '@playwright/test';

/** Opens a page of a phone's size. The processor is slowed by the factor `rate`. */
export async function openSlowPage(browser: Browser, rate: number): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 }, hasTouch: true });
  const client = await page.context().newCDPSession(page);
  await client.send('Emulation.setCPUThrottlingRate', { rate });
  // `tsx` adds calls of `__name` to functions that run in the page, where it doesn't exist.
  await page.addInitScript('globalThis.__name = each => each');
  return page;
}

export const printResult = (what: string, value: string): void => console.log(`${what.padEnd(42)}${value}`);

/** A time in milliseconds, and its ratio to the time of a fixed piece of work in the same page. */
export interface Timed {
  ms: number;
  multiple: number;
}

export const printTime = (what: string, { ms, multiple }: Timed): void =>
  printResult(what, `${ms.toFixed(ms < 10 ? 1 : 0).padStart(5)} ms ${multiple.toFixed(2).padStart(7)} x`);

/**
 * Runs `measure`, and compares its time with that of a fixed piece of work. That work runs before and after `measure`,
 * because the speed of the machine may change.
 */
export async function timed(page: Page, measure: () => Promise<number>): Promise<Timed> {
  const before = await measureFixedWork(page);
  const ms = await measure();
  return { ms, multiple: (2 * ms) / (before + (await measureFixedWork(page))) };
}

/** Returns how long the page takes for a piece of work that never changes: some 15 ms on a fast machine. */
const measureFixedWork = (page: Page): Promise<number> =>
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

/**
 * Returns the browser's metrics of a page. Durations are in milliseconds. With the time domain "threadTicks", they
 * count only the time in which the main thread was running, not the time of other programs.
 */
export async function readMetrics(client: CDPSession): Promise<Record<string, number>> {
  const { metrics } = await client.send('Performance.getMetrics');
  return Object.fromEntries(metrics.map(({ name, value }) => [name, /Duration/.test(name) ? value * 1000 : value]));
}

export const median = (values: number[]): number => values.sort((a, b) => a - b)[Math.floor(values.length / 2)];
