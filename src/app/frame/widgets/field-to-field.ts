import { NgZone, inject } from '@angular/core';

/** Sees to it that a shopper gets from a field where the key or the button says. */
export function followFields(): void {
  inject(NgZone).runOutsideAngular(() => {
    document.addEventListener('keydown', goNext, { capture: true });
    document.addEventListener('mousedown', stayWhilePressing);
  });
}

/** Under a key that says "next", Enter leads to the next field. Only from the last one it sends the form. */
function goNext(event: KeyboardEvent): void {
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
 * A field that is left may say below it what is wrong with it. That would move a button away from the mouse that presses
 * it, and the press be lost: so the field is left when the mouse button is released.
 */
function stayWhilePressing(event: MouseEvent): void {
  const pressed = (event.target as Element).closest<HTMLElement>('button, a, label.check');
  if (!pressed || event.defaultPrevented || !document.activeElement?.closest('.field')) return;
  event.preventDefault();
  const control = pressed instanceof HTMLLabelElement ? pressed.control : pressed;
  const leave = ({ target }: Event) => {
    if (pressed.contains(target as Node)) control?.focus({ focusVisible: false } as FocusOptions);
  };
  document.addEventListener('click', leave, { capture: true, once: true });
}
