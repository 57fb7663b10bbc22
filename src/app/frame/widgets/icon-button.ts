import { Component, input } from '@angular/core';
import { translate } from '../filters/translate';
import { QvIcon } from '../icons/icon';

/** A button that holds only an icon: `<button icon="qv-icons-close" label="Close" (click)="close()"></button>`. */
@Component({
  selector: 'button[icon]',
  imports: [QvIcon],
  template: '<qv-icon [name]="icon()" />',
  host: { class: 'icon-button', type: 'button', '[attr.aria-label]': 'name' },
})
export class IconButton {
  readonly icon = input.required<string>();
  /** What the button does, as a text for screen readers. It is translated. */
  readonly label = input.required<string>();

  protected get name(): string {
    return translate(this.label());
  }
}
