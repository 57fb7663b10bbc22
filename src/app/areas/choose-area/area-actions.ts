import { Component, inject, input } from '@angular/core';
import { TranslatePipe } from '../../frame/filters/translate';
import type { IndexedArea } from '../types';
import { CHOOSE_AREA_STATES, ChooseAreaCtrl } from './choose-area-ctrl';

/** What went wrong last, and the button that leads on: under the field where the area is typed, else the dialog's foot. */
@Component({
  selector: 'qv-area-actions',
  imports: [TranslatePipe],
  template: `
    @if (ctrl.problem) {
      <p class="notice error" role="alert">{{ ctrl.problem }}</p>
    }
    @if (ctrl.visibleState === typing) {
      <!-- The field keeps the focus: without its proposals the button would move away from under the mouse. -->
      <button
        type="submit"
        form="area-search"
        class="button"
        [disabled]="!ctrl.area"
        [attr.aria-busy]="ctrl.isSearching"
        (mousedown)="$event.preventDefault()"
      >
        {{ 'Check' | translate }}
      </button>
    } @else if (single(); as area) {
      <button type="button" class="button" [attr.aria-busy]="ctrl.chosen === area" (click)="ctrl.chooseArea(area)">
        {{ 'Continue Shopping' | translate }}
      </button>
    }
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--s3);
    }
  `,
})
export class AreaActions {
  protected readonly ctrl = inject(ChooseAreaCtrl);
  protected readonly typing = CHOOSE_AREA_STATES.TYPE_AREA;
  /** The only area to choose. */
  readonly single = input<IndexedArea>();
}
