import { NgComponentOutlet } from '@angular/common';
import { Component, OnInit, Type, inject, input } from '@angular/core';
import type { ProductImage } from '../../../product/product';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../../frame/filters/filters';
import { image } from '../../../frame/filters/image';
import { QvIcon } from '../../../frame/icons/icon';
import { loadWithRetries } from '../../../frame/later';
import { task } from '../../../frame/task';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { IMAGE_TYPES, IMAGE_ZOOM_MODES } from '../../../product/enums';
import { QvImagesLoader } from '../../../product/images-loader';
import type { Qv360 } from '../../view-360/qv-360';
import { QvImageZoom } from '../image-zoom/image-zoom';

/**
 * The dialog with a product's pictures. They can be enlarged, and the product can be turned if it has a 360° picture.
 */
@Component({
  selector: 'qv-product-images',
  imports: [FILTERS, LoadFailed, NgComponentOutlet, QvDialog, QvIcon, QvImageZoom],
  templateUrl: './product-images.html',
  styleUrl: './product-images.scss',
})
export class ProductImagesDialogCtrl implements OnInit {
  private readonly loader = inject(QvImagesLoader);
  readonly images = input.required<ProductImage[]>();
  /** Whether to show the 360° picture first. */
  readonly is360Mode = input(false);
  /** Name of the product. */
  readonly name = input('');

  protected readonly controls = IMAGE_ZOOM_MODES.ZOOM_CONTROLS;
  protected readonly is360 = ({ typeId }: ProductImage) => typeId === IMAGE_TYPES.IMAGE360;
  protected shownImage!: ProductImage;
  /** The viewer for 360° pictures. It is loaded when it is first needed. */
  protected viewer?: Type<Qv360>;
  protected viewerInputs = {};

  ngOnInit(): void {
    const images = this.images();
    this.show((this.is360Mode() && images.findLast(this.is360)) || images[0]);
    // Preloads the other pictures, so that a tap shows them at once.
    for (const each of images) if (!this.is360(each)) void this.loader.load(image(each.url, 'large'));
  }

  protected show(shown: ProductImage): void {
    this.shownImage = shown;
    if (!this.is360(shown)) return;
    this.viewerInputs = {
      imagesDirectory: image(shown.url, 'large'),
      pattern: '%COL.jpg',
      numberOfImages: shown.imagesLength,
      initialImageIndex: 0,
    };
    void this.fetchViewer();
  }

  protected readonly fetchViewer = task(async () => {
    this.viewer ??= (await loadWithRetries(() => import('../../view-360/qv-360'))).Qv360;
  });
}
