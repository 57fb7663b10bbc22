import { Component, inject, input, output } from '@angular/core';
import { StateRegistry } from '@uirouter/angular';
import { IMAGES_PATHS } from '../frame/images';
import type { Screen } from '../frame/routing/screen';

const PROCESS = 'app.cart.checkout.process.';

/** One numbered circle of the checkout's step bar, or a connector between two. */
@Component({
  selector: 'checkout-view-indicator',
  host: {
    '[class.active]': 'place === activeIndex()',
    '[class.passed]': 'isPassed',
    '[class.separator]': '!!separator()',
  },
  template: `
    @if (!separator()) {
      <button
        type="button"
        [disabled]="!state()"
        [attr.aria-current]="place === activeIndex() ? 'step' : null"
        (click)="go()"
      >
        @if (isPassed) {
          <img [src]="tick" [alt]="place + 1" width="16" height="16" />
        } @else {
          {{ place + 1 }}
        }
      </button>
    }
  `,
  styles: `
    :host {
      display: grid;
      place-items: center;
    }

    :host(.separator) {
      flex: 1;
      height: 2px;
      background: var(--line);
    }

    :host(.separator.passed) {
      background: var(--theme-ink);
    }

    button {
      position: relative;
      display: grid;
      place-items: center;
      width: 32px;
      height: 32px;
      border: 2px solid var(--line);
      border-radius: var(--round);
      background: var(--surface);
      color: var(--text-soft);
      font-size: var(--size-s);
      font-weight: var(--strong);

      /* Larger to the finger than to the eye. */
      &::after {
        content: '';
        position: absolute;
        inset: -8px;
      }
    }

    :host(.active) button {
      border-color: var(--theme-ink);
      color: var(--theme-ink);
    }

    :host(.passed) button {
      border-color: var(--theme-ink);
      background: var(--theme-ink);
    }
  `,
})
export class CheckoutViewIndicator {
  private readonly states = inject(StateRegistry);
  protected readonly tick = IMAGES_PATHS.CHECKOUT_V_ICON;

  /** The step that it stands for. */
  readonly state = input<string>();
  readonly index = input<number>();
  readonly activeIndex = input.required<number>();
  readonly separator = input<string>();
  readonly action = output();
  /** The screen to go to. */
  readonly goToState = output<string>();

  /** Read each time, because the checkout reorders its steps. */
  protected get place(): number {
    const step = this.states.get(PROCESS + this.state()) as Screen | null;
    return this.index() ?? step?.checkoutViewIndex ?? 0;
  }

  protected get isPassed(): boolean {
    return this.activeIndex() > this.place;
  }

  protected go(): void {
    this.action.emit();
    this.goToState.emit(PROCESS + this.state());
  }
}
