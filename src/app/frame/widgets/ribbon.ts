import { Component, input } from '@angular/core';
import { TranslatePipe } from '../filters/translate';

/** A label near the upper corner of a tile, such as "Recipe" or "Video". */
@Component({
  selector: 'ribbon',
  imports: [TranslatePipe],
  template: `
    <img [src]="imagePath()" alt="" width="16" height="16" />
    {{ ribbonName() | translate }}
  `,
  styles: `
    :host {
      position: absolute;
      inset-block-start: var(--s2);
      inset-inline-start: 0;
      display: flex;
      gap: var(--s1);
      align-items: center;
      padding: var(--s1) var(--s3);
      border-start-end-radius: var(--round);
      border-end-end-radius: var(--round);
      background: var(--theme-ink);
      color: #fff;
      font-size: var(--size-xs);
      font-weight: var(--strong);
    }
  `,
})
export class Ribbon {
  readonly imagePath = input.required<string>();
  readonly ribbonName = input.required<string>();
}
