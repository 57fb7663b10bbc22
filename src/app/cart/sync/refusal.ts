import type { RequestError } from '../../frame/api/types';
import type { LineError, SendOptions } from '../types';
import type { Sent } from './changes';

export type RefusedLine = LineError & { key: string };

/** The sent lines that the server names in its refusal: without them, the same isn't refused again. */
export function refusedLines({ response }: RequestError, { changes }: Sent): RefusedLine[] {
  return (Object.values(response?.errors ?? {}) as LineError[]).flatMap(error => {
    const [, index] = /^lines\[(\d+)\]/.exec(error?.param) ?? [];
    const [key, { line: requestLine } = {}] = [...changes][Number(index)] ?? [];
    return key ? { ...error, key, requestLine } : [];
  });
}

/** What concerns the lines, which a later request carries. */
export const ofLines = ({
  source,
  originatedId,
  skipActiveProductsValidation,
  cartLinesAddAlreadyFired,
  isPress,
}: SendOptions) => ({
  source,
  originatedId,
  skipActiveProductsValidation,
  cartLinesAddAlreadyFired,
  isPress,
});
