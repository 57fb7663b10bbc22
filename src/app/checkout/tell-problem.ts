import type { MDesign } from '../frame/dialogs/m-design';
import type { ValidationResult } from './types';
import { wait } from '../frame/wait';

/** Says why a step can't be left, and leads to the field in question. */
export async function tellProblem(design: MDesign, { msg, selector }: ValidationResult): Promise<void> {
  if (msg) await design.alert(msg);
  else await wait(100);
  if (selector) document.querySelector<HTMLElement>(selector)?.focus();
}
