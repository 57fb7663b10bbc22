import { tryParseJson } from '../frame/json';
import { isProduct } from './line';
import type { Product } from '../product/product';
import type { CartLine, NewLine, RequestLines } from './types';
import type { Late } from './unanswered';

/** The server's cart that this device fills, whichever tab began it. */
export function storedCartId(): number | undefined {
  const id = Number(localStorage.getItem('serverCartId'));
  return id > 0 ? id : undefined;
}

type OldLine = Product & Pick<CartLine, 'isCase' | 'isPseudo' | 'comments' | 'quantity'>;

/** The lines that an older version of the app kept on the device. They are taken over once. */
export function takeOldLines(): NewLine[] {
  const text = localStorage.getItem('myCart');
  localStorage.removeItem('myCart');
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

/** What is to be sent to a server's cart, or to a new one. */
interface Unsent {
  cartId?: number;
  lines: RequestLines;
  /** Keys of the lines whose quantity comes on top of what the server has. */
  onTop?: string[];
  /** What requests carried that had no answer. */
  sent?: Late[];
  /** How the lines of such requests stand since. */
  agreed?: RequestLines;
  /** Nothing else that the server has in the cart stays. */
  isEmptied?: boolean;
}

/** What is kept comes from this page, or was taken over by it. Another tab may have lines of its own to keep. */
let isOwn = false;

/** What an earlier start of the app left to be sent to that cart. */
export function readUnsent(cartId?: number): Unsent {
  const none: Unsent = { lines: {} };
  const text = localStorage.getItem(UNSENT);
  isOwn = !!text;
  const kept = tryParseJson(text, none);
  if (!kept?.lines) return none;
  if (kept.cartId === cartId) return kept;
  if (kept.cartId) return none;
  // Another tab has begun a cart meanwhile: this one's products join it.
  const lines = Object.entries(kept.lines).filter(([, line]) => 'quantity' in line && isProduct(line));
  return { lines: Object.fromEntries(lines), onTop: lines.map(([key]) => key) };
}

export function keepUnsent(unsent: Unsent): void {
  const hasAny = unsent.isEmptied || Object.keys(unsent.lines).length > 0;
  const hasDoubts = Object.keys(unsent.agreed ?? {}).length > 0 && (isOwn || !localStorage.getItem(UNSENT));
  if (hasAny || hasDoubts) localStorage.setItem(UNSENT, JSON.stringify(unsent));
  else if (isOwn) localStorage.removeItem(UNSENT);
  isOwn = hasAny || hasDoubts;
}
