import { Component, inject, input } from '@angular/core';
import { Config } from '../frame/config/config';
import { QvDialog } from '../frame/dialogs/qv-dialog/qv-dialog';
import type { StateData } from '../frame/routing/screen';
import { FILTERS } from '../frame/filters/filters';

/**
 * A dialog with a text of the retailer, such as the terms. In the phone app, it opens for links that would show the
 * text in a new window.
 */
@Component({
  selector: 'text-dialog',
  imports: [FILTERS, QvDialog],
  template: `
    <qv-dialog [heading]="text().title | translate">
      <div class="markup" dir="auto" [innerHTML]="content | trustHtml"></div>
    </qv-dialog>
  `,
})
export class TextDialog {
  private readonly config = inject(Config);
  readonly text = input.required<NonNullable<StateData['text']>>();

  protected get content(): string {
    return String(this.config.retailer?.settings[this.text().setting] ?? '');
  }
}
