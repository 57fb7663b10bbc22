import { Component, output } from '@angular/core';
import { TranslatePipe } from '../filters/translate';
import { QvIcon } from '../icons/icon';

/** In the place of what couldn't be loaded. */
@Component({
  selector: 'load-failed',
  imports: [QvIcon, TranslatePipe],
  host: { class: 'empty', role: 'alert' },
  template: `
    <qv-icon name="ms-cloud-off" />
    <h2>{{ 'Something went wrong' | translate }}</h2>
    <button type="button" class="button" (click)="retry.emit()">{{ 'Retry' | translate }}</button>
  `,
})
export class LoadFailed {
  readonly retry = output();
}
