import { Component, ElementRef, inject, input, viewChildren } from '@angular/core';
import { Api } from '../../frame/api/api';
import { outageText } from '../../frame/api/outage';
import { Config } from '../../frame/config/config';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';
import { task } from '../../frame/task';
import { Cart } from '../cart';
import type { Terms } from './shipping-terms-popup';

/** The dialog with the shipping terms. To accept them, the shopper has to tick each condition. */
@Component({
  selector: 'qv-shipping-terms',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="terms().title?.title" [close]="null">
      @if (terms().description; as description) {
        <p>
          <bdi>{{ description.title }}</bdi>
        </p>
      }
      @for (condition of terms().conditions; track condition.id) {
        <label class="check">
          <input
            #box
            type="checkbox"
            [checked]="marked[$index]"
            [attr.aria-invalid]="isTried && !marked[$index]"
            (change)="marked[$index] = !marked[$index]"
          />
          <bdi>{{ condition.title }}</bdi>
        </label>
      }
      <p class="problem" role="alert">{{ problem | translate }}</p>
      <button type="button" class="button" actions [attr.aria-busy]="check.isRunning" (click)="check()">
        <span>{{ 'Ok' | translate }}</span>
      </button>
      <button type="button" class="button second" actions (click)="dialog.hide(false)">
        {{ 'Cancel' | translate }}
      </button>
    </qv-dialog>
  `,
  styles: `
    p {
      margin-block-end: var(--s2);
    }

    .check {
      padding-block: var(--s2);
    }

    [aria-invalid='true'] + bdi {
      color: var(--error);
    }
  `,
})
export class ShippingTerms {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  protected readonly dialog = inject(OpenDialog);
  readonly terms = input.required<Terms>();
  private readonly boxes = viewChildren<ElementRef<HTMLElement>>('box');
  /** Whether each condition is ticked, by its index. */
  protected readonly marked: boolean[] = [];
  protected problem = '';
  protected isTried = false;

  protected readonly check = task(async () => {
    const { title, description, conditions } = this.terms();
    const unticked = this.boxes().find((_, index) => !this.marked[index]);
    this.problem = unticked ? 'All conditions must be marked in order to complete the order' : '';
    this.isTried = true;
    if (unticked) return unticked.nativeElement.focus();
    const labels = [title, description, ...conditions].flatMap(term => term?.id ?? []);
    const params = { cartId: this.cart.serverCartId ?? 0, languageId: this.config.language.id, labels };
    try {
      const request = { method: 'PATCH', url: '/v2/retailers/:rid/delivery', params } as const;
      await this.api.request(request, { fireAndForgot: true });
      this.dialog.hide(true);
    } catch {
      this.problem = outageText();
    }
  });
}
