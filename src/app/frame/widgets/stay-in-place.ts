import { Injector, afterNextRender } from '@angular/core';

/** What was pressed stays under the finger, though something above it opens or closes with that. */
export async function stayInPlace(pressed: HTMLElement, change: () => unknown, injector: Injector): Promise<void> {
  const top = () => pressed.getBoundingClientRect().top;
  const before = top();
  await change();
  afterNextRender(() => (pressed.closest('#main')!.scrollTop += top() - before), { injector });
}
