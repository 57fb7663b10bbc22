import { Component, inject } from '@angular/core';
import { UIRouterGlobals, UIView } from '@uirouter/angular';
import { TranslatePipe } from '../filters/translate';
import { QvIcon } from '../icons/icon';

/** A page with its title, a way on, and room for the screens inside it. */
@Component({
  selector: 'qv-unbuilt-screen',
  imports: [QvIcon, TranslatePipe, UIView],
  template: `
    <ui-view name="checkout" />
    <ui-view name="checkoutView" />
    <ui-view name="checkoutProcess" />
    <ui-view name="updateOrder" />
    <div class="empty">
      <qv-icon name="ms-hourglass-empty" />
      @if (title) {
        <h1>{{ title | translate }}</h1>
      }
      <p>{{ 'Coming soon' | translate }}</p>
      <a class="button" href="/">{{ 'Home page' | translate }}</a>
    </div>
  `,
  styles: 'ui-view:not(:empty) ~ .empty { display: none; }',
})
export class UnbuiltScreen {
  private readonly state = inject(UIRouterGlobals).current;
  protected readonly title = this.state.data?.metaTags?.title;
}
