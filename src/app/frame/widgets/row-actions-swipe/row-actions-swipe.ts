import { Component, EventEmitter, Output } from '@angular/core';
import { TranslatePipe } from '../../filters/translate';

/** A list row that slides aside on a swipe and uncovers Delete or Edit, whichever the screen listens to. */
@Component({
  selector: '[rowActionsSwipe]',
  imports: [TranslatePipe],
  templateUrl: './row-actions-swipe.html',
  styleUrl: './row-actions-swipe.scss',
  host: { '(touchstart)': 'start($event)', '(touchend)': 'end($event)' },
})
export class RowActionsSwipe {
  @Output() readonly remove = new EventEmitter<void>();
  @Output() readonly edit = new EventEmitter<void>();
  isDeleteActive = false;
  isEditActive = false;
  private from?: Touch;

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

  protected start({ changedTouches }: TouchEvent): void {
    this.from = changedTouches[0];
  }

  protected end({ changedTouches: [to] }: TouchEvent): void {
    const [x, y] = [to.clientX - this.from!.clientX, to.clientY - this.from!.clientY];
    if (Math.abs(x) > 30 && Math.abs(x) > 2 * Math.abs(y)) this.onSwipe(x < 0 ? 'left' : 'right');
  }
}
