import type { RequestError } from '../../frame/api/types';
import type { LineError, SendOptions } from '../types';
import type { Sent } from './changes';

export type RefusedLine = LineError & { key: string };

/** Returns the sent lines that the back end names as the reason for a refusal. */
export function refusedLines({ response }: RequestError, { changes }: Sent): RefusedLine[] {
  return (Object.values(response?.errors ?? {}) as LineError[]).flatMap(error => {
    const [, index] = /^lines\[(\d+)\]/.exec(error?.param) ?? [];
    const [key, { line: requestLine } = {}] = [...changes][Number(index)] ?? [];
    return key ? { ...error, key, requestLine } : [];
  });
}

/**
 * Returns those options of a request that are about its lines, such as their source. If the lines are sent only with a
 * later request, that request needs these options, too.
 */
export const lineOptions = ({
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
