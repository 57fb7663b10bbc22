import { Component, inject } from '@angular/core';
import { UIRouterGlobals, UIView } from '@uirouter/angular';

/** A page with its title and with room for the screens inside it. */
@Component({
  selector: 'qv-unbuilt-screen',
  imports: [UIView],
  template: `
    <div class="empty">
      <h1>{{ title }}</h1>
    </div>
    <ui-view name="checkout" />
    <ui-view name="checkoutView" />
    <ui-view name="checkoutProcess" />
    <ui-view name="updateOrder" />
  `,
})
export class UnbuiltScreen {
  private readonly state = inject(UIRouterGlobals).current;
  protected readonly title = this.state.data?.metaTags?.title ?? this.state.name;
}
