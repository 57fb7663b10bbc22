import { Directive, ElementRef, inject, input } from '@angular/core';

/**
 * Shows a text in a bubble when the shopper taps this element, which contains the icon of a product's tag. The bubble
 * points at the icon, and the next tap closes it.
 */
@Directive({ selector: '[qvTooltip]', host: { '(click)': 'open($event)' } })
export class QvTooltip {
  readonly qvTooltip = input<string | null>();
  private readonly element = inject<ElementRef<Element>>(ElementRef).nativeElement;

  protected open(event: Event): void {
    const text = this.qvTooltip();
    const icon = this.element.querySelector('.product-main-tag-icon')?.getBoundingClientRect();
    if (!text || !icon) return;
    // Keeps the tap from also opening what is behind the icon.
    event.stopPropagation();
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
    document.addEventListener('click', () => bubble.remove(), { capture: true, once: true });
  }
}
