import { Component, ElementRef, EventEmitter, NgZone, Output, inject } from '@angular/core';
import { TranslatePipe } from '../../filters/translate';

/** A list row that slides aside on a swipe and uncovers Delete or Edit, whichever the screen listens to. */
@Component({
  selector: '[rowActionsSwipe]',
  imports: [TranslatePipe],
  templateUrl: './row-actions-swipe.html',
  styleUrl: './row-actions-swipe.scss',
})
export class RowActionsSwipe {
  @Output() readonly remove = new EventEmitter<void>();
  @Output() readonly edit = new EventEmitter<void>();
  isDeleteActive = false;
  isEditActive = false;

  constructor() {
    const row = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const zone = inject(NgZone);
    /** Where the only finger came down, as two of them pinch, or the mouse. */
    let from: Touch | MouseEvent | undefined;
    const swipeTo = (to: Touch | MouseEvent): boolean => {
      if (!from) return false;
      const [x, y] = [to.clientX - from.clientX, to.clientY - from.clientY];
      from = undefined;
      const isSwipe = Math.abs(x) > 30 && Math.abs(x) > 2 * Math.abs(y);
      if (isSwipe) zone.run(() => this.onSwipe(x < 0 ? 'left' : 'right'));
      return isSwipe;
    };
    // Outside the zone, or each tap on "+" had the whole page checked twice more before it shows.
    zone.runOutsideAngular(() => {
      row.addEventListener('touchstart', ({ touches }) => (from = touches[1] ? undefined : touches[0]), {
        passive: true,
      });
      row.addEventListener('touchend', ({ changedTouches: [to] }) => swipeTo(to));
      row.addEventListener('dragstart', event => event.preventDefault());
      const release = (event: MouseEvent) => {
        if (!swipeTo(event)) return;
        getSelection()?.removeAllRanges();
        // The link on which it ends isn't meant.
        const stop = (click: Event) => {
          click.preventDefault();
          click.stopPropagation();
        };
        row.addEventListener('click', stop, { capture: true });
        setTimeout(() => row.removeEventListener('click', stop, { capture: true }));
      };
      row.addEventListener('mousedown', event => {
        // In a field the mouse marks text.
        from = event.button || (event.target as Element).closest('input, textarea') ? undefined : event;
        // It may be let go beside the row.
        document.addEventListener('mouseup', release, { once: true });
      });
    });
  }

  /** A swipe towards the open side closes it; on a closed row it uncovers the side swiped away from. */
  onSwipe(direction: 'left' | 'right'): void {
    const [removes, edits] = [this.remove.observed, this.edit.observed];
    const { isDeleteActive, isEditActive } = this;
    this.isEditActive = direction === 'right' && edits && (!removes || !isDeleteActive);
    this.isDeleteActive = direction === 'left' && removes && (!edits || !isEditActive);
  }

  clickOnEdit(): void {
    this.onSwipe('left');
    this.edit.emit();
  }
}
