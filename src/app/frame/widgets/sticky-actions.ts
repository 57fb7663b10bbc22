import { DestroyRef, Directive, ElementRef, afterNextRender, inject } from '@angular/core';

/**
 * The action bar of the product dialog: it stays at the lower edge until its own place scrolls into sight. Meanwhile
 * the product has the class "sticky-actions", and the accessibility bar makes room.
 */
@Directive({ selector: '[qvStickyActions]', host: { style: 'position: sticky; inset-block-end: 0; z-index: 1' } })
export class QvStickyActions {
  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const end = document.createElement('div');
    const observer = new IntersectionObserver(entries => stick(!entries.at(-1)!.isIntersecting));
    const bar = document.getElementById('NagishLiBar')?.style;
    const margin = bar?.marginBottom ?? '';

    function stick(isSticky: boolean): void {
      element.closest('.product')?.classList.toggle('sticky-actions', isSticky);
      bar?.setProperty('margin-bottom', isSticky ? '90px' : margin, isSticky ? 'important' : '');
    }

    afterNextRender(() => {
      element.after(end);
      observer.observe(end);
    });
    inject(DestroyRef).onDestroy(() => {
      observer.disconnect();
      end.remove();
      stick(false);
    });
  }
}
