import { Component, viewChild } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { setDisplay } from '../../filters/display';
import { EnLanguage } from '../../../translations/languages';
import { RowActionsSwipe } from './row-actions-swipe';

@Component({ imports: [RowActionsSwipe], template: '<li rowActionsSwipe (remove)="(0)"></li>' })
class Row {
  readonly swipe = viewChild.required(RowActionsSwipe);
}

function showRow() {
  setDisplay({ language: EnLanguage } as never);
  const fixture = TestBed.createComponent(Row);
  fixture.detectChanges();
  const row = (fixture.nativeElement as Element).querySelector('li')!;
  return { row, swipe: fixture.componentInstance.swipe() };
}

/** Returns a touch at this horizontal position. */
const at = (clientX: number) => ({ clientX, clientY: 0 });

it.each([
  ['a swipe to the left uncovers "Delete"', [[at(200)]], at(100), true],
  ['a pinch with two fingers doesn’t uncover "Delete"', [[at(200)], [at(200), at(40)]], at(100), false],
])('in a row of a list, %s', (_, down, up, isUncovered) => {
  const { row, swipe } = showRow();
  for (const touches of down) row.dispatchEvent(Object.assign(new Event('touchstart'), { touches }));
  row.dispatchEvent(Object.assign(new Event('touchend'), { changedTouches: [up] }));
  expect(swipe.isDeleteActive).toBe(isUncovered);
});

it('dragging a row with the mouse uncovers "Delete", even if the drag ends outside the row', () => {
  const { row, swipe } = showRow();
  row.dispatchEvent(new MouseEvent('mousedown', { clientX: 200 }));
  document.dispatchEvent(new MouseEvent('mouseup', { clientX: 100 }));
  expect(swipe.isDeleteActive).toBe(true);
});
