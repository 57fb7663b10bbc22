import { Component, output } from '@angular/core';
import { outageText } from '../api/outage';
import { TranslatePipe } from '../filters/translate';
import { QvIcon } from '../icons/icon';

/** Shown instead of content that failed to load. Emits `retry` on a tap, and when the device is online again. */
@Component({
  selector: 'load-failed',
  imports: [QvIcon, TranslatePipe],
  host: { class: 'empty', role: 'alert', '(window:online)': 'retry.emit()' },
  template: `
    <qv-icon name="ms-cloud-off" />
    <h2>{{ whatFailed() | translate }}</h2>
    <button type="button" class="button" (click)="retry.emit()">{{ 'Retry' | translate }}</button>
  `,
})
export class LoadFailed {
  protected readonly whatFailed = outageText;
  readonly retry = output();
}
