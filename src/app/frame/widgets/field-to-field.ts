import { NgZone, inject } from '@angular/core';

/** Begins to handle the Enter key in fields, and the mouse button while a field has the focus. */
export function manageFieldFocus(): void {
  inject(NgZone).runOutsideAngular(() => {
    document.addEventListener('keydown', focusNextField, { capture: true });
    document.addEventListener('mousedown', keepFocusUntilClick);
  });
}

/**
 * If the phone's Enter key says "next", moves to the next field. In the last field, Enter submits the form as usual.
 */
function focusNextField(event: KeyboardEvent): void {
  const { target } = event;
  if (event.key !== 'Enter' || event.isComposing) return;
  if (!(target instanceof HTMLInputElement) || target.enterKeyHint !== 'next') return;
  const fields = [...(target.form?.querySelectorAll<HTMLElement>('input, select, textarea') ?? [])];
  const next = fields.slice(fields.indexOf(target) + 1).find(field => field.matches(':enabled') && field.offsetParent);
  if (!next) return;
  event.preventDefault();
  next.focus();
}

/**
 * Keeps the focus in a field until the mouse button is released over a button or link. When a field loses the focus, a
 * problem may appear below it. That would move the button away from the mouse, and the click would be lost.
 */
function keepFocusUntilClick(event: MouseEvent): void {
  const pressed = (event.target as Element).closest<HTMLElement>('button, a, label.check');
  if (!pressed || event.defaultPrevented || !document.activeElement?.closest('.field')) return;
  event.preventDefault();
  const control = pressed instanceof HTMLLabelElement ? pressed.control : pressed;
  const focusClicked = ({ target }: Event) => {
    if (pressed.contains(target as Node)) control?.focus({ focusVisible: false } as FocusOptions);
  };
  document.addEventListener('click', focusClicked, { capture: true, once: true });
}
