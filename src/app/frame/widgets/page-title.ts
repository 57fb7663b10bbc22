import { Component, inject } from '@angular/core';
import { TranslatePipe } from '../filters/translate';
import { Root } from '../root';

/** Shows the screen's title, which the header reads to those who don't see it. */
@Component({
  selector: 'page-title',
  imports: [TranslatePipe],
  template: '<h1>{{ root.title | translate }}</h1>',
  host: { 'aria-hidden': 'true' },
  styles: `
    h1 {
      padding: var(--s4) var(--s3);
    }
  `,
})
export class PageTitle {
  protected readonly root = inject(Root);
}
