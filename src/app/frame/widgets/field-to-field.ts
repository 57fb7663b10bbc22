import { NgZone, inject } from '@angular/core';

/** Lets shoppers move to the next field with Enter, and keeps the focus in a field until a click is complete. */
export function manageFieldFocus(): void {
  inject(NgZone).runOutsideAngular(() => {
    document.addEventListener('keydown', focusNextField, { capture: true });
    document.addEventListener('mousedown', keepFocusUntilClick);
  });
}

/**
 * Moves from a field with `enterkeyhint="next"` to the next field. In the last field, Enter submits the form as usual.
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
 * Keeps the focus in a field while the mouse button is held down on a button or link. If the field lost the focus that
 * early, a problem might appear below it. That would move the button away from the mouse, and the click would be lost.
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
