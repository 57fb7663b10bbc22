import { Component, inject, input } from '@angular/core';
import { Config } from '../../frame/config/config';
import { ImagePipe } from '../../frame/filters/image';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { QvPromotion } from '../promotion/promotion';
import { QvSaleIcon } from '../sale-icon/sale-icon';
import type { Special } from '../special';
import { SpecialDetailsDialog } from '../special-details-dialog';
import { SpecialTerms } from '../special-terms';
import { specialName } from '../special-texts';

/** A special of several products in a list, as high as a product's tile. */
@Component({
  selector: 'qv-special-tile',
  imports: [ImagePipe, QvIcon, QvPromotion, QvSaleIcon, SpecialTerms, TranslatePipe],
  templateUrl: './special-tile.html',
  styleUrl: '../product-tile/product-tile.scss',
  // Without a price there is room for a larger picture.
  styles: '.open > img { width: auto; height: 164px; } .actions { inset-block-start: 132px; }',
})
export class QvSpecialTile {
  private readonly details = inject(SpecialDetailsDialog);
  protected readonly config = inject(Config);
  readonly special = input.required<Special>();
  protected readonly name = specialName;

  protected open(event: Event): void {
    event.preventDefault();
    this.details.show(this.special().id).catch(() => undefined);
  }
}
