import { Component, DoCheck, inject, input } from '@angular/core';
import { NearScreen } from '../../../frame/widgets/near-screen';
import { QvProductTile } from '../../lists/product-tile/product-tile';
import { Products } from '../../lists/products';
import { isSingleItemSpecial } from '../../../product/running-specials';
import type { Special } from '../../../product/special';
import { QvSpecialTile } from '../special-tile/special-tile';

const TOGETHER = 6;

/** Specials as tiles; those of one product can be put into the cart here. Only those near the screen exist. */
@Component({
  selector: 'special-list',
  imports: [NearScreen, QvProductTile, QvSpecialTile],
  templateUrl: './special-list.html',
  styleUrl: '../../lists/product-list/product-list.scss',
})
export class SpecialList implements DoCheck {
  private readonly service = inject(Products);

  readonly specials = input.required<Special[]>();
  readonly limitTo = input<number>();
  /** Shows placeholders until there are specials. */
  readonly isLoading = input(false);
  /** Other specials open on a screen of their own instead of in a dialog. */
  readonly opensScreen = input(false);
  /** Of these tags the tiles rather show the icon. */
  readonly boostProductTags = input<readonly number[]>();
  /** What analytics calls the list. */
  readonly source = input.required<string>();

  protected readonly together = TOGETHER;
  protected readonly isSingle = isSingleItemSpecial;
  protected shown: Special[] = [];
  protected starts: number[] = [];
  protected productsContext = this.service.productsEditContext([]);
  private seen?: { list: Special[]; length: number; limit?: number };

  /** Screens add to the list that they gave. */
  ngDoCheck(): void {
    const [list, limit] = [this.specials(), this.limitTo()];
    if (this.seen?.list === list && this.seen.length === list.length && this.seen.limit === limit) return;
    this.seen = { list, length: list.length, limit };
    this.shown = list.slice(0, limit);
    this.productsContext = this.service.productsEditContext(list.flatMap(({ item }) => item ?? []));
    this.starts = Array.from({ length: Math.ceil(this.shown.length / TOGETHER) }, (_, group) => group * TOGETHER);
  }
}
