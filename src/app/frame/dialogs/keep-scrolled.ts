import { NgZone, afterNextRender, inject } from '@angular/core';
import { scrollBack } from '../scroll-back';
import { OpenDialog } from './open-dialog';

/**
 * For components in a dialog. If the shopper returns to the dialog with "back", scrolls the element to where it was.
 */
export function restoreScrollOnBack(element: () => HTMLElement): void {
  const zone = inject(NgZone);
  const top = inject(OpenDialog).restoreAndKeep('top', () => element().scrollTop);
  if (top) afterNextRender(() => zone.runOutsideAngular(() => scrollBack(element(), top)));
}
