import { Component, inject } from '@angular/core';
import { AnchorUISref, UIRouterGlobals, UISref } from '@uirouter/angular';
import { Config } from '../../../frame/config/config';
import { ImagePipe } from '../../../frame/filters/image';
import { TranslatePipe } from '../../../frame/filters/translate';
import { QvIcon } from '../../../frame/icons/icon';
import { LastOrder } from '../../../orders/last-order';
import { UpdateDraft } from '../update-draft';
import { UpdateSteps } from '../update-steps';

/** An order has been updated. */
@Component({
  selector: 'qv-update-order-finish',
  imports: [AnchorUISref, ImagePipe, QvIcon, TranslatePipe, UISref],
  providers: [LastOrder],
  templateUrl: './finish.html',
  styleUrl: './finish.scss',
})
export class UpdateOrderFinishCtrl {
  protected readonly editOrder = inject(LastOrder);
  private readonly params = inject(UIRouterGlobals).params;
  protected readonly config = inject(Config);
  protected readonly orderId = Number(this.params['order']);
  protected readonly isPickAndGo = !!this.params['isPickAndGo'];
  protected readonly showEditOrder = inject(UpdateDraft).isEdit && !this.isPickAndGo;

  constructor() {
    inject(UpdateSteps).begin({});
    // The order as it was before may be held.
    if (this.showEditOrder) this.editOrder.loadLastOrder();
  }
}
