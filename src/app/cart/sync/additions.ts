import { tryParseJson } from '../../frame/json';
import { onDevice } from '../../frame/kept';
import { cleanQuantity } from '../line';

/** By how much a line was changed, each time under a name of its own. */
type Parts = Record<string, number>;

/** The names of what has reached a server's cart. */
const DONE = 'doneAdditions';
/** More than open tabs may still know of. */
const MOST = 200;

const done = (): string[] => tryParseJson<string[]>(onDevice.getItem(DONE), []);
const sum = (amounts: number[]): number => amounts.reduce((all, each) => all + each, 0);

/**
 * What the shopper has put in, or taken out, and the server has yet to hear. Other tabs may have learned of it from the
 * device's storage: the first that knows the cart sends it, the others leave it.
 */
export class Additions {
  constructor(readonly byKey: Record<string, Parts> = {}) {}

  get areShared(): boolean {
    return Object.keys(this.byKey).length > 0;
  }

  /** By how much the line was changed since the last time gets its name. To be called before others can learn of it. */
  name(key: string, quantity: number): void {
    const parts = (this.byKey[key] ??= {});
    const more = cleanQuantity(quantity - sum(Object.values(parts)));
    if (more) parts[Math.random().toString(36).slice(2)] = more;
  }

  /** Takes over what another tab has named: answers by how much the line changes with that. */
  learn(key: string, parts: Parts = {}): number {
    const own = (this.byKey[key] ??= {});
    const names = done();
    const news = Object.entries(parts).filter(([name]) => !(name in own) && !names.includes(name));
    Object.assign(own, Object.fromEntries(news));
    return sum(news.map(([, quantity]) => quantity));
  }

  /** How much of it another tab has sent. */
  doneElsewhere(key: string): number {
    const names = done();
    const parts = Object.entries(this.byKey[key] ?? {});
    return sum(parts.filter(([name]) => names.includes(name)).map(([, quantity]) => quantity));
  }

  /** This tab sends all that is left. */
  finish(): void {
    const names = Object.values(this.byKey).flatMap(parts => Object.keys(parts));
    if (names.length) onDevice.setItem(DONE, JSON.stringify([...done(), ...names].slice(-MOST)));
    for (const key in this.byKey) delete this.byKey[key];
  }
}
