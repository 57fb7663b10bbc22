import { DialogOptions } from './options';
import type { Shown } from './show-dialog';

let count = 0;

/** A dialog, from the call that opens it until it is closed. Its component gets this object by `inject(OpenDialog)`. */
export class OpenDialog {
  readonly id = `dialog-${++count}`;
  /** The element that gets the focus back when the dialog is closed. */
  opener?: HTMLElement | null;
  shown?: Shown;
  /**
   * Resolves or rejects the promise of the dialog. Set when the dialog begins to close, and called when it has closed.
   */
  settle?: () => void;
  /**
   * The values that were registered with `restoreAndKeep`, as they were when the shopper left the dialog. Set if "back"
   * has opened the dialog again.
   */
  kept?: Record<string, unknown>;
  private readonly keepers: Record<string, () => unknown> = {};

  constructor(
    readonly options: DialogOptions,
    private readonly resolve: (value: unknown) => void,
    private readonly reject: (reason: unknown) => void,
  ) {}

  /**
   * Keeps a value in case the shopper leaves the dialog and returns with "back". Calls `get` when the shopper leaves.
   * If they have just returned, this function returns the kept value.
   */
  restoreAndKeep<T>(name: string, get: () => T): T | undefined {
    this.keepers[name] = get;
    return this.kept?.[name] as T | undefined;
  }

  /** The current values of all that is registered with `restoreAndKeep`, by name. */
  get valuesToKeep(): Record<string, unknown> {
    return Object.fromEntries(Object.entries(this.keepers).map(([name, get]) => [name, get()]));
  }

  /** Closes the dialog, and returns the value to the code that has opened it. */
  hide(value?: unknown): void {
    this.close(() => this.resolve(value));
  }

  /** Closes the dialog without a result. Its promise rejects with the reason. */
  cancel(reason?: unknown): void {
    this.close(() => this.reject(reason));
  }

  private close(settle: () => void): void {
    if (this.settle) return;
    this.settle = settle;
    this.shown?.close();
  }
}
