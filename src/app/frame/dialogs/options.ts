import { Type, ɵINPUT_SIGNAL_BRAND_WRITE_TYPE as WRITTEN } from '@angular/core';

/** The inputs of a component, with the values that they take. */
type Inputs<C> = {
  [K in keyof C as C[K] extends { [WRITTEN]: unknown } ? K : never]?: C[K] extends { [WRITTEN]: infer W } ? W : never;
};

export interface DialogOptions<C = unknown> {
  /** Loads the component that the dialog shows. It should contain a `<qv-dialog>`. */
  load: () => Promise<Type<C>>;
  inputs?: Inputs<C>;
  /**
   * Whether the dialog may open above another one. If not, it waits until all open dialogs are closed. By default, it
   * may only open above a dialog that has `multiple: true` itself.
   */
  multiple?: boolean;
  /**
   * Whether a tap outside closes the dialog. True by default. If it is false, trying to open another screen doesn't
   * close the dialog either.
   */
  clickOutsideToClose?: boolean;
  /** Whether Escape closes the dialog. True by default. The same usually applies to a phone's "back" button. */
  escapeToClose?: boolean;
  /** Whether another screen can open under the dialog. By default, the dialog refuses that. */
  dontPreventRouteChange?: boolean;
  /** Whether the next start of the app opens the dialog again, so that a reload doesn't lose it. */
  comesAgain?: boolean;
  /** False doesn't focus the first control, so that no keyboard opens. */
  focusOnOpen?: boolean;
  /**
   * Whether the dialog fills the screen of a phone. In a larger window, true makes it large, "fitting" makes it only as
   * high as its content, and "column" makes it as wide as one column of fields.
   */
  fullscreen?: boolean | 'fitting' | 'column';
  role?: 'dialog' | 'alertdialog';
  /** A promise. When it resolves, the dialog is cancelled. */
  until?: Promise<unknown>;
  /** The tap that opens the dialog. The tapped element gets the focus back when the dialog is closed. */
  targetEvent?: Event;
}
