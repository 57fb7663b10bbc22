import { Directive, ElementRef, OnDestroy, inject, input } from '@angular/core';

/**
 * Shows a text in a bubble when the shopper taps this element. The bubble points at the element or, if it contains the
 * icon of a product's tag, at that icon. The next tap closes the bubble, and so does scrolling.
 */
@Directive({ selector: '[qvTooltip]', host: { '(click)': 'open($event)' } })
export class QvTooltip implements OnDestroy {
  readonly qvTooltip = input<string | null>();
  private readonly element = inject<ElementRef<Element>>(ElementRef).nativeElement;
  private shown?: AbortController;

  protected open(event: Event): void {
    const text = this.qvTooltip();
    if (!text) return;
    // Keeps the tap from also opening what is behind the icon.
    event.stopPropagation();
    const icon = (this.element.querySelector('.product-main-tag-icon') ?? this.element).getBoundingClientRect();
    const bubble = document.createElement('div');
    bubble.className = 'product-tag-tooltip';
    bubble.textContent = text;
    document.body.append(bubble);
    const { offsetWidth, offsetHeight } = bubble;
    const middle = icon.left + icon.width / 2;
    const left = Math.max(8, Math.min(middle - offsetWidth / 2, innerWidth - offsetWidth - 8));
    bubble.style.left = `${left}px`;
    bubble.style.top = `${Math.max(10, icon.top - offsetHeight - 8)}px`;
    bubble.style.setProperty('--arrow', `${middle - left}px`);

    const { signal } = (this.shown = new AbortController());
    signal.addEventListener('abort', () => bubble.remove());
    const close = (next: Event) => {
      this.shown?.abort();
      // A second tap on this element would open the bubble again.
      if (this.element.contains(next.target as Node)) next.stopPropagation();
    };
    for (const type of ['click', 'scroll']) document.addEventListener(type, close, { capture: true, signal });
  }

  ngOnDestroy(): void {
    this.shown?.abort();
  }
}
