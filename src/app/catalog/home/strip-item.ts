import { AfterViewChecked, Component, Directive, ElementRef, inject } from '@angular/core';
import { TranslatePipe } from '../../frame/filters/translate';

/** Remembers which item of the strip had the focus last. */
@Directive({ selector: '[stripItems]' })
export class StripItems {
  current?: HTMLElement;
}

/**
 * An item of a strip. The Tab key and screen readers reach only the first item and the one that had the focus last.
 * Otherwise, they would never get past a strip that loads more items whenever its end comes near. The arrow keys move
 * the focus from item to item, and so do two buttons that only screen readers see.
 */
@Component({
  selector: 'li[stripItem]',
  imports: [TranslatePipe],
  template: `
    @if (isReachable) {
      <button type="button" class="unseen" tabindex="-1" [disabled]="isFirstItem" (click)="focusNeighbour(-1)">
        {{ 'Previous item' | translate }}
      </button>
    }
    <ng-content />
    @if (isReachable) {
      <button type="button" class="unseen" tabindex="-1" (click)="focusNeighbour(1)">
        {{ 'Next item' | translate }}
      </button>
    }
  `,
  // Positions the invisible buttons within the item. Otherwise, they could make the page larger.
  styles: ':host { position: relative }',
  host: {
    '[attr.aria-hidden]': '!isReachable || null',
    '(focusin)': 'strip.current = element',
    '(keydown.arrowleft)': 'moveFocusByArrowKey($event, -1)',
    '(keydown.arrowright)': 'moveFocusByArrowKey($event, 1)',
  },
})
export class StripItem implements AfterViewChecked {
  protected readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  protected readonly strip = inject(StripItems);

  /** Sets the tab index after every check, because the item gets other buttons when its product is in the cart. */
  ngAfterViewChecked(): void {
    const tabIndex = this.isReachable ? 0 : -1;
    for (const control of controlsOf(this.element)) if (control.tabIndex !== tabIndex) control.tabIndex = tabIndex;
  }

  /** Whether this is the strip's first item. A title before it doesn't count. */
  protected get isFirstItem(): boolean {
    return !this.element.previousElementSibling?.matches('[stripItem]');
  }

  protected get isReachable(): boolean {
    return this.isFirstItem || this.strip.current === this.element;
  }

  protected focusNeighbour(step: -1 | 1): void {
    const sibling = step < 0 ? 'previousElementSibling' : 'nextElementSibling';
    let next = this.element[sibling];
    // Skips items without a link or button, such as a picture that isn't linked.
    while (next && !controlsOf(next).length) next = next[sibling];
    if (!next) return;
    const [control] = controlsOf(next);
    control.focus({ preventScroll: true });
    // Scrolls until the item is at the strip's start. If it were only moved into view, the strip would snap back.
    next.scrollIntoView({ inline: 'start', block: 'nearest' });
  }

  protected moveFocusByArrowKey(event: Event, right: -1 | 1): void {
    // In fields and dialogs, the arrow keys do something else.
    if ((event.target as Element).closest('input, [role=dialog]')) return;
    event.preventDefault();
    this.focusNeighbour(getComputedStyle(this.element).direction === 'rtl' ? (-right as -1 | 1) : right);
  }
}

const controlsOf = (item: Element) => item.querySelectorAll<HTMLElement>('a[href], button:not(.unseen), input');
