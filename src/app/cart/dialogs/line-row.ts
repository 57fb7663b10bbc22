import { Component, input } from '@angular/core';
import { ImagePipe } from '../../frame/filters/image';
import { NamePipe } from '../../frame/filters/name';
import type { Product } from '../../product/product';

/** A product in a dialog: its picture and name, and below the name the content that the dialog passes in. */
@Component({
  selector: 'qv-line-row',
  imports: [ImagePipe, NamePipe],
  template: `
    <img alt="" width="56" height="56" [src]="product().image?.url | image: 'small'" errSrc />
    <div>
      <p class="own-direction">{{ product().names ? (product().names | name: 'short') : product().name }}</p>
      <ng-content />
    </div>
  `,
  styles: `
    :host {
      display: flex;
      gap: var(--s3);
      align-items: center;
      padding-block: var(--s2);
    }

    img {
      flex: none;
    }

    div {
      min-width: 0;
    }
  `,
})
export class QvLineRow {
  readonly product = input.required<Product>();
}
