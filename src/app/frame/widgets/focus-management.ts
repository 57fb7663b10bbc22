import { Directive, ElementRef, afterNextRender, inject, input } from '@angular/core';

const FOCUSABLE = 'button, a[href], input, select, textarea, [tabindex]:not(.qv-focus-trap)';

/**
 * Lets Tab and Shift+Tab move between a panel and the elements that look as if they were before and after it, although
 * they are elsewhere in the document.
 */
@Directive({
  selector: '[qvFocusManagement]',
  host: {
    '(document:keydown.tab)': 'focusInside($event, previousElementSelector(), 0)',
    '(document:keydown.shift.tab)': 'focusInside($event, nextElementSelector(), -1)',
  },
})
export class QvFocusManagement {
  /** Selectors of the elements before and after the panel. The first visible match in the document is used. */
  readonly previousElementSelector = input<string>();
  readonly nextElementSelector = input<string>();
  private readonly panel = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  constructor() {
    afterNextRender(() => {
      this.panel.prepend(createTrap('first', this.previousElementSelector));
      this.panel.append(createTrap('last', this.nextElementSelector));
    });
  }

  /**
   * Moves the focus into the panel: with Tab from the element before it, and with Shift+Tab from the element after it.
   */
  protected focusInside(event: Event, from: string | undefined, to: 0 | -1): void {
    if (!from || event.target !== visibleElements(document, from)[0]) return;
    const inside = visibleElements(this.panel, FOCUSABLE).at(to);
    // If the panel has nothing to focus, Tab skips the invisible elements at its edges, too.
    for (const stop of this.panel.querySelectorAll<HTMLElement>('.qv-focus-trap')) stop.tabIndex = inside ? 0 : -1;
    if (!inside) return;
    event.preventDefault();
    inside.focus();
  }
}

const visibleElements = (within: ParentNode, selector: string) =>
  [...within.querySelectorAll<HTMLElement>(selector)].filter(each => each.offsetParent);

/**
 * Creates an invisible element for the beginning or the end of the directive's panel. When it gets the focus, it passes
 * the focus on to the element before or after the panel.
 */
function createTrap(edge: string, target: () => string | undefined): HTMLElement {
  const stop = document.createElement('div');
  stop.className = `qv-focus-trap ${edge}`;
  stop.tabIndex = 0;
  stop.addEventListener('focus', () => {
    const selector = target();
    if (selector) visibleElements(document, selector)[0]?.focus();
  });
  return stop;
}
