import { Injector, afterNextRender } from '@angular/core';

/**
 * Calls `change`, and then scrolls so that the tapped element stays under the finger, even if something above it has
 * opened or closed.
 */
export async function keepInPlaceDuring(
  pressed: HTMLElement,
  change: () => unknown,
  injector: Injector,
): Promise<void> {
  const top = () => pressed.getBoundingClientRect().top;
  const before = top();
  await change();
  afterNextRender(() => (pressed.closest('#main')!.scrollTop += top() - before), { injector });
}
