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
   * Resolves or rejects the promise of the dialog. Set as soon as the dialog is being closed, and called at the end of
   * that.
   */
  settle?: () => void;
  /**
   * The values that were registered with `keepForBack`, as they were when the shopper left the dialog. Set if "back"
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
   * Registers a value that the dialog needs if the shopper returns to it with "back". Calls `get` for the value when
   * they leave the dialog. If they have returned, returns the value from then.
   */
  keepForBack<T>(name: string, get: () => T): T | undefined {
    this.keepers[name] = get;
    return this.kept?.[name] as T | undefined;
  }

  /** The current values of all that is registered with `keepForBack`, by name. */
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
