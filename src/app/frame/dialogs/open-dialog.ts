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

  constructor(
    readonly options: DialogOptions,
    private readonly resolve: (value: unknown) => void,
    private readonly reject: (reason: unknown) => void,
  ) {}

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
