import { AfterViewChecked, Component, Directive, ElementRef, inject } from '@angular/core';
import { TranslatePipe } from '../../frame/filters/translate';

/** Knows which of its items the shopper is at. */
@Directive({ selector: '[stripItems]' })
export class StripItems {
  current?: HTMLElement;
}

/**
 * An item of a strip. Only the first one and the one that the shopper is at are there for the Tab key and for screen
 * readers, or nobody would get past a strip that grows towards its end. The arrow keys lead from one to the next, as do two
 * buttons that only screen readers see.
 */
@Component({
  selector: 'li[stripItem]',
  imports: [TranslatePipe],
  template: `
    @if (isReachable) {
      <button type="button" class="unseen" tabindex="-1" [disabled]="isFirst" (click)="go(-1)">
        {{ 'Previous item' | translate }}
      </button>
    }
    <ng-content />
    @if (isReachable) {
      <button type="button" class="unseen" tabindex="-1" (click)="go(1)">{{ 'Next item' | translate }}</button>
    }
  `,
  // What is hidden from the eye takes no room beyond the strip.
  styles: ':host { position: relative }',
  host: {
    '[attr.aria-hidden]': '!isReachable || null',
    '(focusin)': 'strip.current = element',
    '(keydown.arrowleft)': 'follow($event, -1)',
    '(keydown.arrowright)': 'follow($event, 1)',
  },
})
export class StripItem implements AfterViewChecked {
  protected readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  protected readonly strip = inject(StripItems);

  /** What an item offers changes: a product that is in the cart has other buttons. */
  ngAfterViewChecked(): void {
    const tabIndex = this.isReachable ? 0 : -1;
    for (const control of controlsOf(this.element)) if (control.tabIndex !== tabIndex) control.tabIndex = tabIndex;
  }

  /** A title may stand before it. */
  protected get isFirst(): boolean {
    return !this.element.previousElementSibling?.matches('[stripItem]');
  }

  protected get isReachable(): boolean {
    return this.isFirst || this.strip.current === this.element;
  }

  protected go(step: -1 | 1): void {
    const sibling = step < 0 ? 'previousElementSibling' : 'nextElementSibling';
    let next = this.element[sibling];
    // A picture may lead nowhere.
    while (next && !controlsOf(next).length) next = next[sibling];
    if (!next) return;
    const [control] = controlsOf(next);
    control.focus({ preventScroll: true });
    // By as much as shows of it, the strip would snap back.
    next.scrollIntoView({ inline: 'start', block: 'nearest' });
  }

  protected follow(event: Event, right: -1 | 1): void {
    // There they have a meaning of their own.
    if ((event.target as Element).closest('input, [role=dialog]')) return;
    event.preventDefault();
    this.go(getComputedStyle(this.element).direction === 'rtl' ? (-right as -1 | 1) : right);
  }
}

const controlsOf = (item: Element) => item.querySelectorAll<HTMLElement>('a[href], button:not(.unseen), input');
