import { Component, output } from '@angular/core';
import { TranslatePipe } from '../filters/translate';
import { QvIcon } from '../icons/icon';

/** The text that says why nothing came, as far as the device knows. */
export const whatFailed = (): string => (navigator.onLine ? 'Something went wrong' : 'No Internet connection');

/** In the place of what couldn't be loaded. */
@Component({
  selector: 'load-failed',
  imports: [QvIcon, TranslatePipe],
  host: { class: 'empty', role: 'alert' },
  template: `
    <qv-icon name="ms-cloud-off" />
    <h2>{{ whatFailed() | translate }}</h2>
    <button type="button" class="button" (click)="retry.emit()">{{ 'Retry' | translate }}</button>
  `,
})
export class LoadFailed {
  protected readonly whatFailed = whatFailed;
  readonly retry = output();
}
