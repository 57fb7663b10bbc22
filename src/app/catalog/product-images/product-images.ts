import { Component, OnInit, inject, input } from '@angular/core';
import type { ProductImage } from '../../cart/product';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../frame/filters/filters';

/** A product's pictures, as large as the screen. */
@Component({
  selector: 'qv-product-images',
  imports: [FILTERS, QvDialog],
  template: `
    <qv-dialog [heading]="name()" [close]="closeDialog">
      <img class="shown" [src]="shownImage?.url | image: 'x-large'" [alt]="name()" />
      @if (images().length > 1) {
        <div class="chips" actions>
          @for (image of images(); track image) {
            <button type="button" [attr.aria-pressed]="image === shownImage" (click)="shownImage = image">
              <img width="56" height="56" [src]="image.url | image: 'small'" [alt]="'Image thumbnail' | translate" />
            </button>
          }
        </div>
      }
    </qv-dialog>
  `,
  styles: `
    .shown {
      width: 100%;
      height: 100%;
      object-fit: contain;
    }

    .chips {
      justify-content: safe center;
    }

    button {
      flex: none;
      padding: var(--s1);
      border: 2px solid transparent;
      border-radius: var(--radius);

      &[aria-pressed='true'] {
        border-color: var(--theme-ink);
      }
    }
  `,
})
export class ProductImagesDialogCtrl implements OnInit {
  private readonly design = inject(MDesign);
  readonly images = input.required<ProductImage[]>();
  /** Of the product. */
  readonly name = input('');
  protected shownImage?: ProductImage;
  protected readonly closeDialog = () => this.design.hide();

  ngOnInit(): void {
    this.shownImage = this.images()[0];
  }
}
