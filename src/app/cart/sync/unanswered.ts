import type { RequestLines } from '../types';

/** So long may a request that got no answer still be on its way. */
const MAY_COME = 60_000;

interface State {
  quantity?: number;
  comments?: string;
}

/** What a request carried that got no answer. */
export interface Late {
  lines: RequestLines;
  /** It isn't expected any more then. */
  until: number;
}

export const late = (lines: RequestLines): Late => ({ lines: { ...lines }, until: Date.now() + MAY_COME });

/** What requests carried that got no answer. They may reach the server after newer ones, and undo them. */
export class Unanswered {
  constructor(private requests: Late[] = []) {}

  /** What may still come. */
  get all(): Late[] {
    return (this.requests = this.requests.filter(({ until }) => Date.now() < until));
  }

  /** The lines that may still come, by key, as one of the requests has them. */
  get lines(): RequestLines {
    return Object.assign({}, ...this.all.map(({ lines }) => lines));
  }

  add(lines: RequestLines): void {
    this.requests.push(late(lines));
  }

  /** Whether such a request wants the line otherwise than it was agreed on since. */
  mayUndo(key: string, agreed: RequestLines[string]): boolean {
    return this.all.some(({ lines: { [key]: line } }) => line && !isSame(stateOf(line), stateOf(agreed)));
  }

  /** Whether the server has the line as such a request wanted it, and not as it was agreed on since. */
  hasUndone(key: string, agreed?: State, server?: State): boolean {
    if (isSame(agreed, server)) return false;
    const undoing = this.all.find(({ lines: { [key]: line } }) => line && isSame(stateOf(line), server));
    delete undoing?.lines[key];
    return !!undoing;
  }
}

const stateOf = (line: RequestLines[string]): State | undefined => ('delete' in line ? undefined : line);

const isSame = (a?: State, b?: State): boolean =>
  (a?.quantity || 0) === (b?.quantity || 0) && (!a?.quantity || (a.comments || '') === (b?.comments || ''));
