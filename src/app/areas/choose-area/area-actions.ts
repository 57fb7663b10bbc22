import { Component, inject, input } from '@angular/core';
import { TranslatePipe } from '../../frame/filters/translate';
import type { IndexedArea } from '../types';
import { CHOOSE_AREA_STATES, ChooseAreaCtrl } from './choose-area-ctrl';

/**
 * The last error message, and the button with which the shopper continues. While they type an area, both are below the
 * input, and otherwise at the bottom of the dialog.
 */
@Component({
  selector: 'qv-area-actions',
  imports: [TranslatePipe],
  template: `
    @if (ctrl.problem) {
      <p class="notice error" role="alert">{{ ctrl.problem }}</p>
    }
    @if (ctrl.visibleState === typing) {
      <!--
        Pressing the mouse button must not take the focus from the input. Otherwise the suggestions would close, and
        this button would move away before the click.
      -->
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
  /** The area to choose, if there is only one. */
  readonly single = input<IndexedArea>();
}
