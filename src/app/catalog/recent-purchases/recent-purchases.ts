import { Component, inject } from '@angular/core';
import { AnchorUISref, UISref } from '@uirouter/angular';
import { Config } from '../../frame/config/config';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { Root } from '../../frame/root';
import { PageTitle } from '../../frame/widgets/page-title';

/** The screen "My lists", with links to products that the shopper may want to buy again. */
@Component({
  selector: 'qv-recent-purchases',
  imports: [AnchorUISref, PageTitle, QvIcon, TranslatePipe, UISref],
  template: `
    <page-title />
    @if (config.retailer; as retailer) {
      <nav class="rows card">
        @if (retailer.isSmartListDisplayEnabled) {
          <a uiSref="app.smartList">
            <qv-icon name="ms-history" />
            {{ 'Products I usually purchase' | translate }}
            <qv-icon class="onward" name="ms-chevron-right" />
          </a>
        }
        <a uiSref="app.myShoppingLists">
          <qv-icon name="ms-list-alt" />
          {{ 'My Shopping Lists' | translate }}
          <qv-icon class="onward" name="ms-chevron-right" />
        </a>
        <a uiSref="app.ordersHistory">
          <qv-icon name="qv-icons-order-status-received" />
          {{ 'My Orders History' | translate }}
          <qv-icon class="onward" name="ms-chevron-right" />
        </a>
      </nav>
    } @else {
      <!-- Shows no links yet, because the configuration may add one at the top, which would move the others. -->
      <div class="skeleton card" aria-hidden="true"></div>
    }
  `,
  styleUrl: './recent-purchases.scss',
})
export class RecentPurchasesCtrl {
  protected readonly config = inject(Config);

  constructor() {
    inject(Root).title = 'My lists';
  }
}
