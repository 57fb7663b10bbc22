import type { MDesign } from '../frame/dialogs/m-design';
import type { ValidationResult } from './types';

/** Says why a step can't be left, and leads to the field in question. */
export async function tellProblem(design: MDesign, { msg, selector }: ValidationResult): Promise<void> {
  if (msg) await design.alert(msg);
  else await new Promise(resolve => setTimeout(resolve, 100));
  if (selector) document.querySelector<HTMLElement>(selector)?.focus();
}
