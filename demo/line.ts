import { setTimeout as wait } from 'node:timers/promises';
import type { Routes } from './forms.ts';

/** A phone in a lift: of ten answers seven come within 225 ms, the others within 1.5 s, and so overtake each other. */
export function shakyLine(api: Routes): void {
  const passes = new WeakMap<object, { there: number; back: number }>();

  // Some of the time passes before the back end learns of the request, the rest after it has done what was asked.
  api.addHook('preHandler', async ({ raw, routeOptions }) => {
    if (routeOptions.config.page) return;
    const ms = Math.random() < 0.7 ? Math.random() * 225 : 225 + Math.random() * 1275;
    const there = Math.random() * ms;
    passes.set(raw, { there, back: ms - there });
    await wait(there);
  });
  api.addHook('onSend', async ({ raw }, _, body) => {
    await wait(passes.get(raw)?.back);
    return body;
  });
}
