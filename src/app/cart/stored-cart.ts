import { tryParseJson } from '../frame/json';
import type { QvCartService } from './qv-cart-service';
import type { Product } from './product';
import type { CartLine, RequestLines } from './types';

/** Brings back the server cart's id, and the lines that an older version of the app kept on the device. */
export function initCart(cart: QvCartService): void {
  const id = localStorage.getItem('serverCartId');
  if (Number(id) > 0) cart.serverCartId = Number(id);
  else localStorage.removeItem('serverCartId');

  const old = localStorage.getItem('myCart');
  localStorage.removeItem('myCart');
  const lines = oldLines(old);
  if (lines.length) void cart.addLines(lines).catch(console.error);
}

type OldLine = Product & Pick<CartLine, 'isCase' | 'isPseudo' | 'comments' | 'quantity'>;

function oldLines(text: string | null) {
  try {
    const products = JSON.parse(text ?? '[]') as OldLine[];
    return products
      .filter(product => product?.id)
      .map(product => {
        const { isCase, isPseudo, comments, quantity, metaData } = product;
        return { product, isCase, isPseudo, comments, quantity, metaData };
      });
  } catch {
    return [];
  }
}

const UNSENT = 'unsentCartLines';

/** What an earlier start of the app left to be sent to that cart, or to a new one. */
export function unsentLines(cartId?: number): RequestLines {
  const kept = tryParseJson<{ cartId?: number; lines?: RequestLines }>(localStorage.getItem(UNSENT), {});
  return (kept.cartId === cartId && kept.lines) || {};
}

export function keepUnsentLines(lines: RequestLines, cartId?: number): void {
  if (Object.keys(lines).length) localStorage.setItem(UNSENT, JSON.stringify({ cartId, lines }));
  else localStorage.removeItem(UNSENT);
}
