import { Component, ElementRef, EventEmitter, NgZone, Output, inject } from '@angular/core';
import { TranslatePipe } from '../../filters/translate';

/**
 * A list row that moves aside when it is swiped, and uncovers "Delete" or "Edit". It uncovers only the buttons whose
 * events (`remove`, `edit`) the screen listens to.
 */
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
    /** Where the finger or the mouse button went down. Two fingers zoom the page, so they don't start a swipe. */
    let from: Touch | MouseEvent | undefined;
    const swipeTo = (to: Touch | MouseEvent): boolean => {
      if (!from) return false;
      const [x, y] = [to.clientX - from.clientX, to.clientY - from.clientY];
      from = undefined;
      const isSwipe = Math.abs(x) > 30 && Math.abs(x) > 2 * Math.abs(y);
      if (isSwipe) zone.run(() => this.onSwipe(x < 0 ? 'left' : 'right'));
      return isSwipe;
    };
    // Listens outside Angular's zone. Otherwise, each tap on "+" in the row would update the whole page several times
    // before its effect is visible.
    zone.runOutsideAngular(() => {
      row.addEventListener('touchstart', ({ touches }) => (from = touches[1] ? undefined : touches[0]), {
        passive: true,
      });
      row.addEventListener('touchend', ({ changedTouches: [to] }) => swipeTo(to));
      row.addEventListener('dragstart', event => event.preventDefault());
      const release = (event: MouseEvent) => {
        if (!swipeTo(event)) return;
        getSelection()?.removeAllRanges();
        // If the drag ends on a link, the link must not open.
        const suppressClick = (click: Event) => {
          click.preventDefault();
          click.stopPropagation();
        };
        row.addEventListener('click', suppressClick, { capture: true });
        setTimeout(() => row.removeEventListener('click', suppressClick, { capture: true }));
      };
      row.addEventListener('mousedown', event => {
        // In an input, dragging with the mouse selects text.
        from = event.button || (event.target as Element).closest('input, textarea') ? undefined : event;
        // The mouse button may be released outside the row.
        document.addEventListener('mouseup', release, { once: true });
      });
    });
  }

  /**
   * Handles a swipe. On a closed row, a swipe to the left uncovers "Delete", and a swipe to the right uncovers "Edit".
   * On an open row, a swipe back closes it.
   */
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
