import { Component, ElementRef, afterNextRender, inject, input, output } from '@angular/core';
import { TOGETHER_MS } from '../../../frame/dialogs/second-tap';
import { IconButton } from '../../../frame/widgets/icon-button';
import type { Special } from '../../../product/special';
import { specialTag } from '../../../product/special-texts';
import { SpecialText } from './special-text';

/**
 * Explains a product's specials, one at a time. On a phone, the explanation is at the lower edge of the screen. A tap
 * elsewhere closes it.
 */
@Component({
  selector: 'qv-promotion-tooltip',
  imports: [IconButton, SpecialText],
  template: `
    <!-- Needs no key events: with the keyboard, Escape closes the explanation. -->
    <!-- eslint-disable-next-line @angular-eslint/template/click-events-have-key-events, @angular-eslint/template/interactive-supports-focus -->
    <div class="around" (click)="closeUnlessSecondTap()"></div>
    <qv-special-text [special]="specials()[current]" [isEndShown]="true" aria-live="polite" />
    <button icon="qv-icons-x" label="close" class="close" (click)="closed.emit()"></button>
    @if (specials().length > 1) {
      <div class="pages">
        <button icon="qv-icons-arrow-left" label="previous promotion" (click)="changePage(-1)"></button>
        {{ current + 1 }} / {{ specials().length }}
        <button icon="qv-icons-arrow-left" label="next promotion" class="next" (click)="changePage(1)"></button>
      </div>
    }
  `,
  styleUrl: './promotion-tooltip.scss',
  host: {
    popover: 'auto',
    role: 'dialog',
    '[attr.aria-label]': 'tag(specials()[current])',
    '(toggle)': 'reopenOrEmitClosed($event)',
    // If the tooltip closes within half a second, `reopenOrEmitClosed` opens it again, because the shopper has probably
    // tapped twice. After Escape it has to stay closed, so this clears `shownAt`. A dialog around the tooltip stays open.
    '(keydown.escape)': 'shownAt = undefined; $event.stopPropagation()',
    '(click)': '$event.stopPropagation()',
  },
})
export class PromotionTooltip {
  readonly specials = input.required<Special[]>();
  readonly closed = output();
  protected current = 0;
  protected readonly tag = specialTag;

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  protected shownAt?: number;

  constructor() {
    afterNextRender(() => {
      this.show();
      this.element.querySelector<HTMLElement>('.close')?.focus();
    });
  }

  private show(): void {
    this.shownAt = performance.now();
    this.element.showPopover?.();
  }

  /** Shows the next special, or the previous one. The first one follows the last. */
  protected changePage(by: number): void {
    const { length } = this.specials();
    this.current = (this.current + by + length) % length;
  }

  /**
   * Whether the explanation was opened so recently that a tap is probably the second of two quick taps on the badge.
   * Such a tap must not close the explanation.
   */
  private get isSecondTap(): boolean {
    return this.shownAt !== undefined && performance.now() - this.shownAt < TOGETHER_MS;
  }

  protected closeUnlessSecondTap(): void {
    if (!this.isSecondTap) this.closed.emit();
  }

  protected reopenOrEmitClosed(event: Event): void {
    if ((event as ToggleEvent).newState !== 'closed') return;
    if (this.isSecondTap) this.show();
    else this.closed.emit();
  }
}
