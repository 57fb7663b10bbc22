import { DialogOptions } from './options';
import type { Shown } from './show-dialog';

let count = 0;

/** A dialog from when it is asked for until it has closed. What it shows gets it by `inject(OpenDialog)`. */
export class OpenDialog {
  readonly id = `dialog-${++count}`;
  /** Gets the focus back. */
  opener?: HTMLElement | null;
  shown?: Shown;
  /** How it ends, once that is known. */
  settle?: () => void;
  /** What it was like when the shopper went on from it, where "back" has opened it anew. */
  kept?: Record<string, unknown>;
  private readonly keepers: Record<string, () => unknown> = {};

  constructor(
    readonly options: DialogOptions,
    private readonly resolve: (value: unknown) => void,
    private readonly reject: (reason: unknown) => void,
  ) {}

  /** Keeps what `get` answers when the shopper goes on from it; answers what was kept for who has come back. */
  keep<T>(name: string, get: () => T): T | undefined {
    this.keepers[name] = get;
    return this.kept?.[name] as T | undefined;
  }

  /** What is to be kept of it now. */
  get place(): Record<string, unknown> {
    return Object.fromEntries(Object.entries(this.keepers).map(([name, get]) => [name, get()]));
  }

  /** Closes it; whoever opened it gets the value. */
  hide(value?: unknown): void {
    this.close(() => this.resolve(value));
  }

  /** Closes it without an answer. */
  cancel(reason?: unknown): void {
    this.close(() => this.reject(reason));
  }

  private close(settle: () => void): void {
    if (this.settle) return;
    this.settle = settle;
    this.shown?.close();
  }
}
