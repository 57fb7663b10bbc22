import { DestroyRef, Directive, ElementRef, NgZone, inject, output } from '@angular/core';

/** Emits `qvOutOfViewAction` on every scroll event while its element isn't completely visible. */
@Directive({ selector: '[qvOutOfView]' })
export class QvOutOfView {
  readonly qvOutOfViewAction = output();

  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const zone = inject(NgZone);
    const emitIfOutOfView = () => {
      const { top, bottom } = element.getBoundingClientRect();
      if (top < 0 || bottom > document.body.clientHeight) zone.run(() => this.qvOutOfViewAction.emit());
    };
    zone.runOutsideAngular(() =>
      document.addEventListener('scroll', emitIfOutOfView, { capture: true, passive: true }),
    );
    inject(DestroyRef).onDestroy(() => document.removeEventListener('scroll', emitIfOutOfView, { capture: true }));
  }
}
