import { Component } from '@angular/core';
import { UIView } from '@uirouter/angular';

/**
 * Contains the steps in which a shopper pays for changes that the store has made to their order. The shopper has
 * approved these changes on a page outside the app.
 */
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
