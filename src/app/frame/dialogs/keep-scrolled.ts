import { NgZone, afterNextRender, inject } from '@angular/core';
import { scrollBack } from '../scroll-back';
import { OpenDialog } from './open-dialog';

/** In a dialog: what scrolls in it is where the shopper left it when "back" leads to it. */
export function keepScrolled(element: () => HTMLElement): void {
  const zone = inject(NgZone);
  const top = inject(OpenDialog).keep('top', () => element().scrollTop);
  if (top) afterNextRender(() => zone.runOutsideAngular(() => scrollBack(element(), top)));
}
