import { Component, ElementRef, Injector, OnChanges, inject, input } from '@angular/core';
import { AnchorUISref, UISref } from '@uirouter/angular';
import { Config } from '../frame/config/config';
import { ImagePipe } from '../frame/filters/image';
import { shopTitle } from '../frame/filters/name';
import { TranslatePipe, translate } from '../frame/filters/translate';
import { QvIcon } from '../frame/icons/icon';
import { focusHeading } from '../frame/widgets/focus-heading';
import { LastOrder } from '../orders/last-order';

/**
 * Tells how an order or its payment has ended, with buttons to continue:
 *
 *     <order-outcome [orderId]="orderId">
 *       <header><h1>Your order has been updated</h1></header>
 *       <small until>Until noon</small>
 *     </order-outcome>
 */
@Component({
  selector: 'order-outcome',
  imports: [AnchorUISref, ImagePipe, QvIcon, TranslatePipe, UISref],
  providers: [LastOrder],
  host: { class: 'outcome' },
  template: `
    @if (isPickAndGo()) {
      <qv-icon class="logo" name="qv-icons-pick-and-go-home" />
    } @else if (config.retailerLogo; as logo) {
      <img class="logo" [alt]="config.logoAccessibilityText" [src]="logo | image" />
    }
    @if (isLoading()) {
      <span class="spinner" role="status" [attr.aria-label]="'Loading...' | translate"></span>
    } @else {
      <ng-content />
      <a class="button wide" uiSref="app.home" [class.second]="hasNext()">{{ 'Back to Home Page' | translate }}</a>
      @if (lastOrder?.isChangeable(orderId())) {
        <section class="card">
          <h2>{{ 'Forgot something' | translate: '?' }}</h2>
          <button
            type="button"
            class="button second"
            [attr.aria-busy]="lastOrder?.isAsking"
            (click)="lastOrder?.editOrder($event)"
          >
            {{ 'Edit order' | translate }}
          </button>
          <ng-content select="[until]" />
        </section>
      }
    }
  `,
  styles: `
    :host-context(step-frame) {
      padding-inline: 0;
    }

    .logo {
      height: 56px;
      margin: auto;
      color: var(--theme-ink);
      font-size: 56px;
    }

    :host ::ng-deep {
      header {
        display: grid;
        grid-template-columns: minmax(0, 1fr);
        gap: var(--s2);
        justify-items: center;
        text-align: center;

        > * {
          max-width: 100%;
        }
      }

      /* A heading that thanks the shopper begins in lower case if their name is unknown. */
      h1::first-letter {
        text-transform: uppercase;
      }

      section {
        display: grid;
        gap: var(--s4);
        padding: var(--s4);
      }
    }

    .spinner {
      margin: var(--s8) auto;
    }

    section > .button {
      justify-self: start;
    }
  `,
})
export class Outcome implements OnChanges {
  protected readonly config = inject(Config);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  /** Created only if `orderId` is given, because it loads the shopper's last order at once. */
  protected lastOrder?: LastOrder;
  /** The order for which an "Edit order" button is offered, as long as the order can be changed. */
  readonly orderId = input<number>();
  readonly isPickAndGo = input(false);
  /** Whether the outcome is still being loaded. */
  readonly isLoading = input(false);
  /** Whether the content has a button of its own, which is more important than "Back to Home Page". */
  readonly hasNext = input(false);

  ngOnChanges(): void {
    if (!this.isLoading()) focusHeading(this.injector, this.element);
    if (!this.orderId()) return;
    this.lastOrder ??= this.injector.get(LastOrder);
    if (!this.isLoading()) this.lastOrder.loadLastOrder();
  }
}

/** Returns a sentence that thanks the shopper, by name if that is known. */
export function thankYouText(isPickAndGo: boolean, firstName?: string): string {
  const shopping = translate('shopping at {retailerName}').replace('{retailerName}', shopTitle);
  const thanks = `${translate('thank you for')} ${isPickAndGo ? `${translate('using')} Pick & Go` : shopping}`;
  return firstName ? `${firstName}${translate(',')} ${thanks}` : thanks;
}
