import { tryParseJson } from '../../frame/json';
import { onDevice } from '../../frame/kept';
import { cleanQuantity } from '../line';

/** How much of a line was added, each time under a name of its own. */
type Parts = Record<string, number>;

/** The names of what has been added to a server's cart. */
const DONE = 'doneAdditions';
/** More than open tabs may still know of. */
const MOST = 200;

const done = (): string[] => tryParseJson<string[]>(onDevice.getItem(DONE), []);
const sum = (amounts: number[]): number => amounts.reduce((all, each) => all + each, 0);

/**
 * What was put in before the server's cart was known comes on top of what that has. Other tabs may have learned of it
 * from the device's storage: the first that knows the cart adds it, the others leave it.
 */
export class Additions {
  constructor(readonly byKey: Record<string, Parts> = {}) {}

  get areShared(): boolean {
    return Object.keys(this.byKey).length > 0;
  }

  /** What has been added to the line since the last time gets its name. To be called before others can learn of it. */
  name(key: string, quantity: number): void {
    const parts = (this.byKey[key] ??= {});
    const more = cleanQuantity(quantity - sum(Object.values(parts)));
    if (more) parts[Math.random().toString(36).slice(2)] = more;
  }

  /** How much of the line another tab has added. */
  doneElsewhere(key: string): number {
    const names = done();
    const parts = Object.entries(this.byKey[key] ?? {});
    return sum(parts.filter(([name]) => names.includes(name)).map(([, quantity]) => quantity));
  }

  /** This tab adds all that is left. */
  finish(): void {
    const names = Object.values(this.byKey).flatMap(parts => Object.keys(parts));
    if (names.length) onDevice.setItem(DONE, JSON.stringify([...done(), ...names].slice(-MOST)));
    for (const key in this.byKey) delete this.byKey[key];
  }
}
