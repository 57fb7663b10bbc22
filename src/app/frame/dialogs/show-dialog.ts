import { Dialog } from '@angular/cdk/dialog';
import { OVERLAY_DEFAULT_CONFIG } from '@angular/cdk/overlay';
import { InjectionToken, Injector, Type, inject } from '@angular/core';
import { onCloseRequest } from '../close-request';
import { DialogContainer } from './container/container';
import { OpenDialog } from './open-dialog';
import { stopSecondTap } from './second-tap';

export interface Shown {
  closed: Promise<void>;
  close(): void;
}

/** One for all dialogs: it gives the page back to screen readers when the last of them has closed, whichever that is. */
const DIALOGS = new InjectionToken('dialogs', {
  providedIn: 'root',
  factory: () => {
    // In the browser's top layer a dialog would hide what outside scripts add to the page: captchas, proposed places.
    const inPage = { provide: OVERLAY_DEFAULT_CONFIG, useValue: { usePopover: false } };
    return Injector.create({ parent: inject(Injector), providers: [inPage, { provide: Dialog }] }).get(Dialog);
  },
});

/** Shows a component as a dialog. Only `MDesign` calls this; it is loaded with the first dialog. */
export function showDialog(injector: Injector, component: Type<unknown>, dialog: OpenDialog): Shown {
  const { id, options } = dialog;
  const cancel = () => dialog.cancel();
  // What was pressed may have given way meanwhile, as "Add" does to a stepper, which has the focus then.
  if (!dialog.opener?.isConnected || dialog.opener === document.body) {
    dialog.opener = document.activeElement as HTMLElement | null;
  }
  const ref = injector.get(DIALOGS).open(component, {
    id,
    // The ids that `QvDialog` gives them.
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
    // Who follows a link to it has yet to touch anything, and would wonder why its cross is marked.
    autoFocus:
      options.focusOnOpen === false || !(navigator.userActivation?.hasBeenActive ?? true) ? 'dialog' : 'first-tabbable',
    restoreFocus: dialog.opener ? focusedInPlace(dialog.opener) : true,
    closeOnNavigation: false,
    disableClose: true,
    providers: [{ provide: OpenDialog, useValue: dialog }],
  });
  for (const [name, value] of Object.entries(options.inputs ?? {})) ref.componentRef!.setInput(name, value);
  // The browser may paint before Angular next looks at everything, and would show it half filled in.
  ref.componentRef!.changeDetectorRef.detectChanges();
  if (options.clickOutsideToClose ?? true) {
    // A tap that only puts a phone's keyboard away. By the click the field has lost the focus.
    let isTyping = false;
    ref.overlayRef.backdropElement!.addEventListener('mousedown', () => (isTyping = hasText(document.activeElement)));
    ref.backdropClick.subscribe(() => isTyping || cancel());
  }
  let stopListening: (() => void) | undefined;
  if (options.escapeToClose ?? true) {
    ref.keydownEvents.subscribe(event => {
      if (event.key !== 'Escape' || event.defaultPrevented) return;
      event.preventDefault();
      cancel();
    });
    stopListening = onCloseRequest(cancel);
  }
  return {
    closed: new Promise(resolve =>
      ref.closed.subscribe(() => {
        keepFocus();
        resolve();
      }),
    ),
    close: () => {
      stopSecondTap();
      stopListening?.();
      disarm(ref.overlayRef.overlayElement);
      ref.addPanelClass('dialog-leaving');
      ref.overlayRef.detachBackdrop();
      setTimeout(() => ref.close(), LEAVING_MS);
    },
  };
}

/** Whether it is a field that something was typed into. Nobody knows that of another site's, such as a card's number. */
const hasText = (element: Element | null): boolean =>
  !!element?.matches('iframe, textarea, input:not([type=checkbox], [type=radio])') &&
  (element as HTMLInputElement).value !== '';

/** What opened the dialog may be partly out of sight: the page doesn't move as it gets the focus back. */
const focusedInPlace = (opener: HTMLElement) => ({ focus: () => opener.focus({ preventScroll: true }) }) as HTMLElement;

/** What had the focus before may be gone with what the dialog has changed: the keyboard would begin at the page's top. */
function keepFocus(): void {
  if (document.activeElement !== document.body) return;
  const below = [...document.querySelectorAll<HTMLElement>('qv-dialog-container')].at(-1);
  (below ?? document.getElementById('main'))?.focus({ preventScroll: true });
}

/** What is pressed in a dialog that is leaving would answer the one below it. */
function disarm(dialog: HTMLElement): void {
  const stop = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
  };
  for (const type of ['click', 'submit']) dialog.addEventListener(type, stop, { capture: true });
}

/** As long as the animation in container.scss. */
const LEAVING_MS = 120;
