import { Component, booleanAttribute, inject, input } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Config } from '../../../frame/config/config';
import { FILTERS } from '../../../frame/filters/filters';
import { quietly } from '../../../frame/quietly';
import { opensElsewhere } from '../../../frame/routing/links';
import { PRODUCT_FILTERS } from '../../../product/filters';
import { QvPromotion } from '../promotion/promotion';
import { QvSaleIcon } from '../sale-icon/sale-icon';
import type { Special } from '../../../product/special';
import { SpecialDetailsDialog } from '../special-details-dialog';
import { SpecialTerms } from '../special-terms';
import { specialName } from '../../../product/special-texts';

const SCREEN = 'app.specials.special';

/** The tile of a special. Usually, this is a special for several products. The tile is as high as that of a product. */
@Component({
  selector: 'qv-special-tile',
  imports: [FILTERS, PRODUCT_FILTERS, QvPromotion, QvSaleIcon, SpecialTerms],
  templateUrl: './special-tile.html',
  styleUrl: '../../lists/product-tile/product-tile.scss',
  // The tile has no price, so there is room for a larger picture.
  styles: `
    :host {
      --special-picture: calc(var(--picture, 136px) + 28px);
    }

    .open > img {
      width: auto;
      height: var(--special-picture);
    }

    .actions {
      inset-block-start: calc(var(--special-picture) - 32px);
    }
  `,
})
export class QvSpecialTile {
  private readonly details = inject(SpecialDetailsDialog);
  protected readonly config = inject(Config);
  private readonly state = inject(StateService);
  readonly special = input.required<Special>();
  /** Whether a tap opens a screen with the special's products instead of a dialog. */
  readonly opensScreen = input(false);
  /** Whether the tile is in a strip, as on the home screen. */
  readonly isHome = input(false, { transform: booleanAttribute });
  /** Whether to show the end date. If undefined, the retailer's setting decides. */
  readonly isEndShown = input<boolean>();
  protected readonly name = specialName;

  protected open(event: MouseEvent): void {
    if (opensElsewhere(event)) return;
    event.preventDefault();
    const { id } = this.special();
    if (this.opensScreen()) this.state.go(SCREEN, { ssid: id });
    else quietly(this.details.show(id));
  }

  protected get href(): string {
    const { id } = this.special();
    return this.opensScreen() ? this.state.href(SCREEN, { ssid: id })! : `?special=${id}`;
  }
}
