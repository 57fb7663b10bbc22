import { DestroyRef, Directive, ElementRef, NgZone, inject } from '@angular/core';
import { Events } from '../events';
import { Root } from '../root';

declare module '../events' {
  interface AppEvents {
    /** Emitted when the shopper scrolls near the end of the screen. Lists then load their next page. */
    'vertical-scroll-end': void;
  }
}

const NEAR = 200;

/** Marks the element that scrolls a screen. Emits "vertical-scroll-end", and updates `Root.isAtTop`. */
@Directive({ selector: '[mainContent]' })
export class MainContent {
  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const zone = inject(NgZone);
    const events = inject(Events);
    const root = inject(Root);
    let last = Infinity;
    const onScroll = () => {
      const { scrollTop, clientHeight, scrollHeight } = element;
      const isDown = scrollTop > last;
      last = scrollTop;
      const isAtTop = scrollTop <= 0;
      if (isAtTop !== root.isAtTop) zone.run(() => (root.isAtTop = isAtTop));
      if (isDown && scrollHeight - (scrollTop + clientHeight) < NEAR) {
        zone.run(() => events.emit('vertical-scroll-end'));
      }
    };
    zone.runOutsideAngular(() => element.addEventListener('scroll', onScroll, { passive: true }));
    inject(DestroyRef).onDestroy(() => element.removeEventListener('scroll', onScroll));
  }
}
