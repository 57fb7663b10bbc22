import { Component, inject } from '@angular/core';
import { TranslatePipe } from '../filters/translate';
import { Root } from '../root';

/** Shows the screen's title, in line with what is below it; the header reads it to those who don't see it. */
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
