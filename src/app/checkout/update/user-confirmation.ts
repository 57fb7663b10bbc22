import { Component } from '@angular/core';
import { UIView } from '@uirouter/angular';

/** The frame around the payment of changes that a shopper has approved on a page outside the app. */
@Component({
  selector: 'qv-user-confirmation',
  imports: [UIView],
  template: `
    <div id="checkout_view" class="in-checkout">
      <ui-view name="checkout" />
    </div>
  `,
})
export class UserConfirmation {}
