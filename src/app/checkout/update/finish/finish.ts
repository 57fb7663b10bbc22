import { Component, OnInit, inject, input } from '@angular/core';
import { AnchorUISref, UIRouterGlobals, UISref } from '@uirouter/angular';
import { Config } from '../../../frame/config/config';
import { ImagePipe } from '../../../frame/filters/image';
import { TranslatePipe } from '../../../frame/filters/translate';
import { QvIcon } from '../../../frame/icons/icon';
import { EditOrder } from '../../../orders/edit-order';
import { UPDATE_ORDER_PAYMENT_TYPE } from '../../../orders/enums';
import { UpdateOrderCtrl } from '../update';
import type { UpdateType } from '../../types';

/** An order has been updated. */
@Component({
  selector: 'qv-update-order-finish',
  imports: [AnchorUISref, ImagePipe, QvIcon, TranslatePipe, UISref],
  providers: [EditOrder],
  templateUrl: './finish.html',
  styleUrl: './finish.scss',
})
export class UpdateOrderFinishCtrl implements OnInit {
  protected readonly editOrder = inject(EditOrder);
  private readonly params = inject(UIRouterGlobals).params;
  protected readonly config = inject(Config);
  /** What the update was for. */
  readonly updateType = input.required<UpdateType>();
  protected readonly orderId = Number(this.params['order']);
  protected readonly isPickAndGo = !!this.params['isPickAndGo'];

  constructor() {
    Object.assign(inject(UpdateOrderCtrl), { back: undefined, forward: undefined });
  }

  ngOnInit(): void {
    // The order as it was before may be held.
    if (this.showEditOrder) this.editOrder.loadLastOrder();
  }

  protected get showEditOrder(): boolean {
    return this.updateType().type === UPDATE_ORDER_PAYMENT_TYPE.EDIT_ORDER_UPDATE && !this.isPickAndGo;
  }
}
