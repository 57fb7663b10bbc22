import type { MDesign } from '../frame/dialogs/m-design';
import { painted } from '../frame/painted';
import type { ValidationResult } from './types';

/** Says why a step can't be left, or leads to the field beside which that is said. */
export async function tellProblem(design: MDesign, { msg, selector }: ValidationResult): Promise<void> {
  if (!selector) return void (msg && (await design.alert(msg)));
  // The field may come only with its problem.
  await painted();
  document.querySelector<HTMLElement>(selector)?.focus();
}
