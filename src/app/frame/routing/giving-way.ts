import { DestroyRef, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { MDesign } from '../dialogs/m-design';

/**
 * For a screen whose address may name what is gone: once the shopper has read so, another takes its place, from which "back"
 * doesn't lead there again.
 */
export function givingWayTo(screen: string): () => Promise<void> {
  const [design, destroyRef, state] = [inject(MDesign), inject(DestroyRef), inject(StateService)];
  return async () => {
    await design.allClosed();
    // The shopper may have gone on meanwhile, also to another of its kind.
    if (!destroyRef.destroyed) state.go(screen, {}, { location: 'replace' });
  };
}
