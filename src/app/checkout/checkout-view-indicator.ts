import { Component, input, output } from '@angular/core';
import { IMAGES_PATHS } from '../frame/images';

/** An item of the checkout's step bar: the numbered circle of a step with its name, or the line between two circles. */
@Component({
  selector: 'checkout-view-indicator',
  host: {
    '[class.active]': 'index() === activeIndex()',
    '[class.passed]': 'isPassed',
    '[class.separator]': '!!separator()',
  },
  template: `
    @if (!separator()) {
      <button
        type="button"
        [disabled]="!state()"
        [attr.aria-current]="index() === activeIndex() ? 'step' : null"
        (click)="goToState.emit(state()!)"
      >
        <span class="circle">
          @if (isPassed) {
            <img [src]="tick" [alt]="index() + 1" width="16" height="16" />
          } @else {
            {{ index() + 1 }}
          }
        </span>
        <span class="name"><ng-content /></span>
      </button>
    }
  `,
  styles: `
    :host(.separator) {
      flex: 1;
      height: 2px;
      margin-block-start: 15px;
      background: var(--line);
    }

    :host(.separator.passed) {
      background: var(--theme-ink);
    }

    /* Each button is only as wide as its circle, so that long names don't push the circles apart. */
    button {
      position: relative;
      display: grid;
      grid-template-columns: 32px;
      justify-items: center;
      color: var(--text-soft);
      font-size: var(--size-xs);
      line-height: 1.25rem;
      white-space: nowrap;

      /* The area that reacts to taps is larger than the visible button. */
      &::after {
        content: '';
        position: absolute;
        inset: -8px;
      }
    }

    .circle {
      display: grid;
      place-items: center;
      width: 32px;
      height: 32px;
      border: 2px solid var(--line);
      border-radius: var(--round);
      background: var(--surface);
      font-size: min(var(--size-s), 18px);
      font-weight: var(--strong);
      line-height: 1;
    }

    :host(.active) {
      button,
      .circle {
        border-color: var(--theme-ink);
        color: var(--theme-ink);
      }

      .name {
        font-weight: var(--strong);
      }
    }

    :host(.passed) .circle {
      border-color: var(--theme-ink);
      background: var(--theme-ink);
    }

    :host(:is(.active, .passed)) .circle {
      forced-color-adjust: none;
    }

    /* In narrow windows or with large text, there is only room for the current step's name. */
    @container (width < 17rem) {
      :host(:not(.active)) .name {
        opacity: 0;
      }
    }

    /* On a phone whose browser enlarges the page, the other steps would cover the button that leaves the checkout. */
    @container (width < 128px) {
      :host(:not(.active)) {
        display: none;
      }
    }
  `,
})
export class CheckoutViewIndicator {
  protected readonly tick = IMAGES_PATHS.CHECKOUT_V_ICON;

  /** The name of the step's screen. Without it, the circle can't be tapped. */
  readonly state = input<string>();
  readonly index = input(0);
  readonly activeIndex = input.required<number>();
  readonly separator = input<string>();
  readonly goToState = output<string>();

  protected get isPassed(): boolean {
    return this.activeIndex() > this.index();
  }
}
