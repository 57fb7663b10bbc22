import type { RequestLines } from './types';

/** So long may a request that got no answer still be on its way. */
const MAY_COME = 60_000;

interface State {
  quantity?: number;
  comments?: string;
}

/** What requests carried that got no answer. They may reach the server after newer ones, and undo them. */
export class Unanswered {
  private requests: { lines: RequestLines; until: number }[] = [];

  /** What may still come, by line key, a record for each request. */
  get all(): RequestLines[] {
    this.requests = this.requests.filter(({ until }) => Date.now() < until);
    return this.requests.map(({ lines }) => lines);
  }

  add(...all: RequestLines[]): void {
    const until = Date.now() + MAY_COME;
    this.requests.push(...all.map(lines => ({ lines: { ...lines }, until })));
  }

  /** Whether the server has the line as such a request wanted it, and not as it was agreed on since. */
  hasUndone(key: string, agreed?: State, server?: State): boolean {
    if (isSame(agreed, server)) return false;
    const late = this.all.find(({ [key]: line }) => line && isSame('delete' in line ? undefined : line, server));
    delete late?.[key];
    return !!late;
  }
}

const isSame = (a?: State, b?: State): boolean =>
  (a?.quantity || 0) === (b?.quantity || 0) && (!a?.quantity || (a.comments || '') === (b?.comments || ''));
