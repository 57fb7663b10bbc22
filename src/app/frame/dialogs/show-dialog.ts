import { Dialog } from '@angular/cdk/dialog';
import { OVERLAY_DEFAULT_CONFIG } from '@angular/cdk/overlay';
import { InjectionToken, Injector, Type, inject } from '@angular/core';
import { onCloseRequest } from '../close-request';
import { DialogContainer } from './container/container';
import { OpenDialog } from './open-dialog';
import { ignoreQuickTaps } from './second-tap';

export interface Shown {
  closed: Promise<void>;
  close(): void;
}

/**
 * The service that all dialogs use. There must be only one, because it hides the page from screen readers until the
 * last dialog is closed.
 */
const DIALOGS = new InjectionToken('dialogs', {
  providedIn: 'root',
  factory: () => {
    // In the browser's top layer, a dialog would cover what outside scripts add to the page, such as captchas and
    // suggested addresses.
    const inPage = { provide: OVERLAY_DEFAULT_CONFIG, useValue: { usePopover: false } };
    return Injector.create({ parent: inject(Injector), providers: [inPage, { provide: Dialog }] }).get(Dialog);
  },
});

/** Shows a component as a dialog. Other code has to call `MDesign.dialog`, which loads this file when it is needed. */
export function showDialog(injector: Injector, component: Type<unknown>, dialog: OpenDialog): Shown {
  const { id, options } = dialog;
  const cancel = () => dialog.cancel();
  // If the tapped element is gone, the focused element counts as the opener. For example, the button "Add" is replaced
  // by a stepper, which gets the focus.
  if (!dialog.opener?.isConnected || dialog.opener === document.body) {
    dialog.opener = document.activeElement as HTMLElement | null;
  }
  const ref = injector.get(DIALOGS).open(component, {
    id,
    // `QvDialog` gives these ids to its heading and its text.
    ariaLabelledBy: `${id}-title ${id}-text`,
    container: DialogContainer,
    role: options.role ?? 'dialog',
    panelClass: [
      'dialog-pane',
      ...(options.fullscreen ? ['dialog-fullscreen'] : []),
      ...(typeof options.fullscreen === 'string' ? [`dialog-${options.fullscreen}`] : []),
    ],
    backdropClass: 'dialog-backdrop',
    ariaModal: true,
    // After a link has opened the page with this dialog, the shopper hasn't touched anything yet. Focusing the first
    // control would then highlight the close button for no reason.
    autoFocus:
      options.focusOnOpen === false || !(navigator.userActivation?.hasBeenActive ?? true) ? 'dialog' : 'first-tabbable',
    restoreFocus: dialog.opener ? focusableWithoutScroll(dialog.opener) : true,
    closeOnNavigation: false,
    disableClose: true,
    providers: [{ provide: OpenDialog, useValue: dialog }],
  });
  for (const [name, value] of Object.entries(options.inputs ?? {})) ref.componentRef!.setInput(name, value);
  // Updates the dialog at once. Otherwise, the browser might paint it before Angular has filled in everything.
  ref.componentRef!.changeDetectorRef.detectChanges();
  if (options.clickOutsideToClose ?? true) {
    // While a field with text has the focus, a tap outside is probably meant to close a phone's keyboard, so the dialog
    // stays open. This has to be checked before the click, because the field loses the focus first.
    let isTyping = false;
    ref.overlayRef.backdropElement!.addEventListener(
      'mousedown',
      () => (isTyping = mayHaveText(document.activeElement)),
    );
    ref.backdropClick.subscribe(() => isTyping || cancel());
  }
  let stopListening: (() => void) | undefined;
  if (options.escapeToClose ?? true) {
    ref.keydownEvents.subscribe(event => {
      // If the explanation of a special is open above the dialog, Escape closes only that. The browser does it.
      if (event.key !== 'Escape' || event.defaultPrevented || document.querySelector('qv-promotion-tooltip')) return;
      event.preventDefault();
      cancel();
    });
    stopListening = onCloseRequest(cancel);
  }
  return {
    closed: new Promise(resolve =>
      ref.closed.subscribe(() => {
        restoreLostFocus();
        resolve();
      }),
    ),
    close: () => {
      ignoreQuickTaps();
      stopListening?.();
      blockClicks(ref.overlayRef.overlayElement);
      ref.addPanelClass('dialog-leaving');
      ref.overlayRef.detachBackdrop();
      setTimeout(() => ref.close(), LEAVING_MS);
    },
  };
}

/**
 * Whether the element is a field with text. A frame always counts as one, because the fields of another site can't be
 * read.
 */
const mayHaveText = (element: Element | null): boolean =>
  !!element?.matches('iframe, textarea, input:not([type=checkbox], [type=radio])') &&
  (element as HTMLInputElement).value !== '';

/** Makes the opener get the focus back without scrolling the page, because the opener may be partly out of sight. */
const focusableWithoutScroll = (opener: HTMLElement) =>
  ({ focus: () => opener.focus({ preventScroll: true }) }) as HTMLElement;

/**
 * Focuses the dialog below, or else the screen, if the element that should get the focus back is gone. Otherwise, the
 * Tab key would begin at the top of the page.
 */
function restoreLostFocus(): void {
  if (document.activeElement !== document.body) return;
  const below = [...document.querySelectorAll<HTMLElement>('qv-dialog-container')].at(-1);
  (below ?? document.getElementById('main'))?.focus({ preventScroll: true });
}

/** Ignores taps in a dialog that is being closed, because they could close the dialog below. */
function blockClicks(dialog: HTMLElement): void {
  const stop = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
  };
  for (const type of ['click', 'submit']) dialog.addEventListener(type, stop, { capture: true });
}

/** The duration of the animation in container.scss, in milliseconds. */
const LEAVING_MS = 120;
