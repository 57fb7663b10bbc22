import { Component, inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import { TranslatePipe } from '../../../frame/filters/translate';
import { Outcome } from '../../outcome';
import { UpdateDraft } from '../update-draft';
import { UpdateSteps } from '../update-steps';

/** Confirms that an order has been updated. */
@Component({
  selector: 'qv-update-order-finish',
  imports: [Outcome, TranslatePipe],
  template: `
    <order-outcome [orderId]="showEditOrder ? orderId : undefined" [isPickAndGo]="isPickAndGo">
      <header>
        <h1>{{ 'Your order has been updated' | translate }}</h1>
        <p>{{ 'Thank you for your time' | translate }}.</p>
        <p>
          {{ 'Order Id' | translate: ':' }}
          <b>{{ orderId }}</b>
        </p>
      </header>
    </order-outcome>
  `,
})
export class UpdateOrderFinishCtrl {
  private readonly draft = inject(UpdateDraft);
  private readonly params = inject(UIRouterGlobals).params;
  protected readonly orderId = Number(this.params['order']);
  protected readonly isPickAndGo = !!this.params['isPickAndGo'];
  protected readonly showEditOrder = this.draft.isEdit && !this.isPickAndGo;

  constructor() {
    // If the response got lost, and the update was found only later, the draft still has the order.
    this.draft.order = null;
    inject(UpdateSteps).setStep({});
  }
}
