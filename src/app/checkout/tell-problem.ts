import type { MDesign } from '../frame/dialogs/m-design';
import { nextPaint } from '../frame/painted';
import type { ValidationResult } from './types';

/** Tells why the shopper can't leave a step: moves the focus to the field that shows the problem, or opens an alert. */
export async function alertOrFocusProblem(design: MDesign, { msg, selector }: ValidationResult): Promise<void> {
  if (!selector) return void (msg && (await design.alert(msg)));
  // The field may have just been added to the screen, so wait until it is drawn.
  await nextPaint();
  document.querySelector<HTMLElement>(selector)?.focus();
}
