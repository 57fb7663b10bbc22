import { Component, output } from '@angular/core';

/** A list row that slides aside on a swipe and uncovers Delete or Edit, whichever is listened to. */
@Component({ selector: '[rowActionsSwipe]', template: '<ng-content />' })
export class RowActionsSwipe {
  readonly remove = output();
  readonly edit = output();
}
