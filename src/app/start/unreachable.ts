import { Component, inject } from '@angular/core';
import { failureText } from '../frame/api/failure-text';
import { Retailer } from '../frame/config/retailer';
import { translate } from '../frame/filters/translate';
import { removePlaceholder } from './uncover';

/**
 * Replaces the shop while its configuration can't be loaded. Shows the reason, and lets the shopper try again at once.
 */
@Component({
  selector: 'qv-unreachable',
  template: `
    <section role="alert">
      @if (retailer.failure?.status) {
        <p>{{ failureReason() }}</p>
      } @else {
        <h1>{{ translate('No Internet connection') }}</h1>
        <p>{{ translate('Please enable Internet connection and retry') }}</p>
      }
      <button
        type="button"
        class="button"
        [attr.aria-busy]="retailer.failure?.retry ? null : true"
        (click)="retailer.failure?.retry?.()"
      >
        {{ translate('Retry') }}
      </button>
    </section>
  `,
  styles: `
    :host {
      display: block;
      min-height: 100%;
      background: var(--page);
    }

    section {
      display: grid;
      gap: var(--s4);
      max-inline-size: 360px;
      margin: 20dvh auto 0;
      padding: var(--s4);
      text-align: center;
    }
  `,
})
export class Unreachable {
  protected readonly retailer = inject(Retailer);
  protected readonly translate = translate;
  protected readonly failureReason = () => failureText({}, this.retailer.failure!.status);

  constructor() {
    removePlaceholder('section');
  }
}
