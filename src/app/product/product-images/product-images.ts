import { Component, ElementRef, Injector, OnInit, afterNextRender, inject, input, viewChild } from '@angular/core';
import type { ProductImage } from '../product';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../frame/filters/filters';
import { QvIcon } from '../../frame/icons/icon';
import { ZOOM_CONTROLS_ZOOM_OPTIONS } from '../enums';

/** A product's pictures, as large as the screen and larger: what stands on a package can be read. */
@Component({
  selector: 'qv-product-images',
  imports: [FILTERS, QvDialog, QvIcon],
  template: `
    <qv-dialog [heading]="name()" [close]="closeDialog">
      <div class="frame" dir="ltr" #frame>
        <img [src]="shownImage?.url | image: 'x-large'" [alt]="name()" [style.--zoom]="steps[step]" />
      </div>
      <div class="zoom">
        <button
          type="button"
          class="icon-button"
          [attr.aria-label]="'Zoom Out' | translate"
          [disabled]="!step"
          (click)="zoom(-1)"
        >
          <qv-icon name="ms-zoom-out" />
        </button>
        <button
          type="button"
          class="icon-button"
          [attr.aria-label]="'Zoom In' | translate"
          [disabled]="step === steps.length - 1"
          (click)="zoom(1)"
        >
          <qv-icon name="qv-icons-zoom-in" />
        </button>
      </div>
      @if (images().length > 1) {
        <div class="chips" actions>
          @for (image of images(); track image) {
            <button type="button" [attr.aria-pressed]="image === shownImage" (click)="show(image)">
              <img width="56" height="56" [src]="image.url | image: 'small'" [alt]="'Image thumbnail' | translate" />
            </button>
          }
        </div>
      }
    </qv-dialog>
  `,
  styleUrl: './product-images.scss',
})
export class ProductImagesDialogCtrl implements OnInit {
  private readonly design = inject(MDesign);
  private readonly injector = inject(Injector);
  private readonly frame = viewChild.required<ElementRef<HTMLElement>>('frame');
  readonly images = input.required<ProductImage[]>();
  /** Of the product. */
  readonly name = input('');
  protected shownImage?: ProductImage;
  protected readonly steps = ZOOM_CONTROLS_ZOOM_OPTIONS;
  protected step = 0;
  protected readonly closeDialog = () => this.design.hide();

  ngOnInit(): void {
    this.show(this.images()[0]);
  }

  protected show(image: ProductImage): void {
    this.shownImage = image;
    this.step = 0;
  }

  /** What was in the middle stays there. */
  protected zoom(by: 1 | -1): void {
    const frame = this.frame().nativeElement;
    const { scrollLeft, scrollTop, clientWidth, clientHeight } = frame;
    const before = this.steps[this.step];
    this.step += by;
    const factor = this.steps[this.step] / before;
    const place = (start: number, size: number) => (start + size / 2) * factor - size / 2;
    const [left, top] = [place(scrollLeft, clientWidth), place(scrollTop, clientHeight)];
    afterNextRender(() => frame.scrollTo(left, top), { injector: this.injector });
  }
}
