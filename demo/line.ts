import { setTimeout as wait } from 'node:timers/promises';
import type { Routes } from './forms.ts';

/**
 * Delays responses as a bad mobile connection does: seven in ten by up to 225 ms, the others by up to 1.5 s. So a later
 * request may get its response first.
 */
export function simulateShakyLine(api: Routes): void {
  const passes = new WeakMap<object, { there: number; back: number }>();

  // A random part of the delay comes before the request is processed, the rest before the response is sent.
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
