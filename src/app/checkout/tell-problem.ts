import type { MDesign } from '../frame/dialogs/m-design';
import { wait } from '../frame/wait';
import type { ValidationResult } from './types';

/** Says why a step can't be left, or leads to the field beside which that is said. */
export async function tellProblem(design: MDesign, { msg, selector }: ValidationResult): Promise<void> {
  if (!selector) return void (msg && (await design.alert(msg)));
  await wait(100);
  document.querySelector<HTMLElement>(selector)?.focus();
}
