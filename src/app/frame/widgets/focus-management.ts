import { Directive, ElementRef, afterNextRender, inject, input } from '@angular/core';

const FOCUSABLE = 'button, a[href], input, select, textarea, [tabindex]:not(.qv-focus-trap)';

/** Keeps Tab and Shift+Tab flowing between a panel and the elements that come before and after it for the shopper. */
@Directive({
  selector: '[qvFocusManagement]',
  host: {
    '(document:keydown.tab)': 'enter($event, previousElementSelector(), 0)',
    '(document:keydown.shift.tab)': 'enter($event, nextElementSelector(), -1)',
  },
})
export class QvFocusManagement {
  /** Selectors in the whole page, of which the first element that shows counts. */
  readonly previousElementSelector = input<string>();
  readonly nextElementSelector = input<string>();
  private readonly panel = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  constructor() {
    afterNextRender(() => {
      this.panel.prepend(trap('first', this.previousElementSelector));
      this.panel.append(trap('last', this.nextElementSelector));
    });
  }

  /** Tab on the element before the panel leads to its first element, Shift+Tab on the one behind to its last. */
  protected enter(event: Event, from: string | undefined, to: 0 | -1): void {
    if (!from || event.target !== shown(document, from)[0]) return;
    const inside = shown(this.panel, FOCUSABLE).at(to);
    // Past a panel that has nothing to focus yet.
    for (const stop of this.panel.querySelectorAll<HTMLElement>('.qv-focus-trap')) stop.tabIndex = inside ? 0 : -1;
    if (!inside) return;
    event.preventDefault();
    inside.focus();
  }
}

const shown = (within: ParentNode, selector: string) =>
  [...within.querySelectorAll<HTMLElement>(selector)].filter(each => each.offsetParent);

/** An invisible stop at the panel's edge that hands the focus on. */
function trap(edge: string, target: () => string | undefined): HTMLElement {
  const stop = document.createElement('div');
  stop.className = `qv-focus-trap ${edge}`;
  stop.tabIndex = 0;
  stop.addEventListener('focus', () => {
    const selector = target();
    if (selector) shown(document, selector)[0]?.focus();
  });
  return stop;
}
