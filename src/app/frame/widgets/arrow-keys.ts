import { Directive, ElementRef, inject } from '@angular/core';

/**
 * Lets the arrow keys choose between the radio buttons or tabs inside the element, as with the browser's own radio
 * buttons.
 */
@Directive({ selector: '[arrowKeys]', host: { '(keydown)': 'chooseByArrow($event)' } })
export class ArrowKeys {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  protected chooseByArrow(event: KeyboardEvent): void {
    const onward = getComputedStyle(this.element).direction === 'rtl' ? -1 : 1;
    const step = { ArrowDown: 1, ArrowUp: -1, ArrowRight: onward, ArrowLeft: -onward }[event.key];
    if (!step) return;
    event.preventDefault();
    const choices = [...this.element.querySelectorAll<HTMLElement>('[role=radio], [role=tab]')];
    const next = choices.at((choices.indexOf(event.target as HTMLElement) + step) % choices.length)!;
    next.focus();
    next.click();
  }
}
