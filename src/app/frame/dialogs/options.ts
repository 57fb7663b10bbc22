import { Type, ɵINPUT_SIGNAL_BRAND_WRITE_TYPE as WRITTEN } from '@angular/core';

/** The inputs of a component, with the values that they take. */
type Inputs<C> = {
  [K in keyof C as C[K] extends { [WRITTEN]: unknown } ? K : never]?: C[K] extends { [WRITTEN]: infer W } ? W : never;
};

export interface DialogOptions<C = unknown> {
  /** Fetches the component that fills the dialog, best a `<qv-dialog>`. */
  load: () => Promise<Type<C>>;
  inputs?: Inputs<C>;
  /** True stacks it on an open dialog, false waits until that one has closed. Unsaid, it does as the open one. */
  multiple?: boolean;
  /** On unless said otherwise. A change of screen, too, cancels only a dialog that closes this way. */
  clickOutsideToClose?: boolean;
  /** On unless said otherwise. */
  escapeToClose?: boolean;
  /** An open dialog refuses a change of screen, unless this is set. */
  dontPreventRouteChange?: boolean;
  /** The next start brings it anew: nothing is lost if the app starts afresh under it. */
  comesAgain?: boolean;
  /** False keeps the focus off its first control, so that no keyboard opens. */
  focusOnOpen?: boolean;
  /** Fills a phone's screen. Elsewhere it is large, no higher than what fits it, or one column of fields. */
  fullscreen?: boolean | 'fitting' | 'column';
  role?: 'dialog' | 'alertdialog';
  /** Closes it without an answer. */
  until?: Promise<unknown>;
  /** What the shopper tapped: gets the focus back. */
  targetEvent?: Event;
}
