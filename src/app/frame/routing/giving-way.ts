import { DestroyRef, inject } from '@angular/core';
import { RawParams, StateService } from '@uirouter/angular';
import { MDesign } from '../dialogs/m-design';

/**
 * For a screen that has nothing to show, or no more: once the shopper has read what there is to read, another takes its
 * place, from which "back" doesn't lead there again.
 */
export function givingWayTo(screen: string, params: RawParams = {}): () => Promise<void> {
  const [design, destroyRef, state] = [inject(MDesign), inject(DestroyRef), inject(StateService)];
  return async () => {
    await design.allClosed();
    // The shopper may have gone on meanwhile, also to another of its kind.
    if (!destroyRef.destroyed) await state.go(screen, params, { location: 'replace' });
  };
}
