import { Component, ElementRef, afterNextRender, inject, input, output } from '@angular/core';
import { TranslatePipe } from '../../../frame/filters/translate';
import { QvIcon } from '../../../frame/icons/icon';
import type { Special } from '../../../product/special';
import { specialTag } from '../../../product/special-texts';
import { SpecialText } from './special-text';

/** Explains a product's specials, one at a time, at the lower edge of a phone's screen. A tap elsewhere closes it. */
@Component({
  selector: 'qv-promotion-tooltip',
  imports: [QvIcon, SpecialText, TranslatePipe],
  template: `
    <qv-special-text [special]="specials()[current]" [isEndShown]="true" aria-live="polite" />
    <button type="button" class="icon-button close" [attr.aria-label]="'close' | translate" (click)="closed.emit()">
      <qv-icon name="qv-icons-x" />
    </button>
    @if (specials().length > 1) {
      <div class="pages">
        <button type="button" class="icon-button" [attr.aria-label]="'previous promotion' | translate" (click)="go(-1)">
          <qv-icon name="qv-icons-arrow-left" />
        </button>
        {{ current + 1 }} / {{ specials().length }}
        <button type="button" class="icon-button" [attr.aria-label]="'next promotion' | translate" (click)="go(1)">
          <qv-icon name="qv-icons-arrow-left" class="next" />
        </button>
      </div>
    }
  `,
  styleUrl: './promotion-tooltip.scss',
  host: {
    popover: 'auto',
    role: 'dialog',
    '[attr.aria-label]': 'tag(specials()[current])',
    '(toggle)': 'toggled($event)',
    '(click)': '$event.stopPropagation()',
  },
})
export class PromotionTooltip {
  readonly specials = input.required<Special[]>();
  readonly closed = output();
  protected current = 0;
  protected readonly tag = specialTag;

  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    afterNextRender(() => {
      element.showPopover?.();
      element.querySelector<HTMLElement>('.close')?.focus();
    });
  }

  /** Round and round. */
  protected go(by: number): void {
    const { length } = this.specials();
    this.current = (this.current + by + length) % length;
  }

  protected toggled(event: Event): void {
    if ((event as ToggleEvent).newState === 'closed') this.closed.emit();
  }
}
