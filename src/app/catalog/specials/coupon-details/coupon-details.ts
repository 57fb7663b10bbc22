import { Component, Injector, OnInit, inject, input, runInInjectionContext } from '@angular/core';
import { CouponDetailsDialog, CouponLike } from '../coupon-details-dialog';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../../frame/filters/filters';
import { Root } from '../../../frame/root';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { ProductList } from '../../lists/product-list/product-list';
import { ScrolledToEnd } from '../special-details/scrolled-to-end';
import { SpecialBuckets } from '../special-details/special-buckets';
import { SpecialPages } from '../special-details/special-pages';
import { specialName } from '../../../product/special-texts';

/** What a coupon is for: its terms, or the products of its special. */
@Component({
  selector: 'qv-coupon-details',
  imports: [FILTERS, LoadFailed, ProductList, QvDialog, ScrolledToEnd, SpecialBuckets],
  template: `
    <qv-dialog [heading]="pages?.special ? name(pages!.special!) : ('Coupon' | translate)">
      @if (text) {
        <div [innerHTML]="text | trustHtml"></div>
      } @else if (pages) {
        @if (pages.special?.hasMultipleBuckets) {
          <qv-special-buckets [pages]="pages" />
        } @else if (pages.products.length) {
          <product-list [products]="pages.products" [isSpecialsDialog]="true" source="Coupons" />
        } @else if (!pages.loading && !pages.failed) {
          <p class="empty">{{ 'There are no available items for this promotion' | translate }}</p>
        }
        @if (pages.gifts.length) {
          <h3>{{ 'Get' | translate }}</h3>
          <product-list [products]="pages.gifts" [isSpecialsDialog]="true" source="Coupons" />
        }
        <div (scrolledToEnd)="pages.more()">
          @if (pages.failed) {
            <load-failed (retry)="pages.more()" />
          } @else if (pages.loading) {
            <span class="spinner" role="progressbar" [attr.aria-label]="'Loading' | translate"></span>
          }
        </div>
      }
      <button type="button" class="button" actions (click)="details.hide()">{{ 'Close' | translate }}</button>
    </qv-dialog>
  `,
})
export class CouponDetailsCtrl implements OnInit {
  private readonly injector = inject(Injector);
  private readonly root = inject(Root);
  protected readonly details = inject(CouponDetailsDialog);
  protected readonly name = specialName;
  readonly coupon = input.required<CouponLike>();
  readonly terms = input(false);
  protected text = '';
  protected pages?: SpecialPages;

  ngOnInit(): void {
    const { id, terms, special } = this.coupon();
    if (this.terms()) {
      this.text = terms || this.root.userCouponsById?.[Number(id)]?.description || '';
    } else if (special) {
      const options = {
        special: special.id,
        showProductsFrom: special.showProductsFrom || 'gifts',
        name: 'Coupon Details Dialog',
        currentPurchase: null,
        giftsAsProducts: true,
        onChange: () => void this.pages?.fill(),
      };
      this.pages = runInInjectionContext(this.injector, () => new SpecialPages(options));
    }
  }
}
