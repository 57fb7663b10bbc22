import { Component, inject } from '@angular/core';
import { TranslatePipe } from '../filters/translate';
import { Root } from '../root';

/**
 * Shows the screen's title above its content. It is hidden from screen readers, because the header contains the title,
 * too.
 */
@Component({
  selector: 'page-title',
  imports: [TranslatePipe],
  template: '<h1>{{ root.title | translate }}</h1>',
  host: { 'aria-hidden': 'true' },
  styles: `
    :host {
      display: block;
      padding-block: var(--s4);
    }
  `,
})
export class PageTitle {
  protected readonly root = inject(Root);
}
