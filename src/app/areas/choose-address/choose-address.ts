import { Component, OnInit, inject, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import type { Address } from '../../account/types';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';
import type { ZipCodeAddress } from '../address-service';

/** A dialog that lists the addresses of a zip code. Returns the one that the shopper chooses. */
@Component({
  selector: 'qv-choose-address',
  imports: [FormsModule, QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="'Please choose your address' | translate" [close]="null">
      <p class="hint">{{ 'You will be able to edit the address details' | translate }}</p>
      @if (!addresses) {
        <p class="skeleton"></p>
      }
      @for (each of addresses; track $index) {
        <label class="check">
          <input type="radio" name="address" [value]="each" [(ngModel)]="address" />
          {{ each.description }}
        </label>
      } @empty {
        @if (addresses) {
          <p class="problem" role="alert">
            {{ "we couldn't find any addresses for this country code" | translate }}
          </p>
        }
      }
      @if (addresses?.length) {
        <button type="button" class="button" actions [disabled]="!address" (click)="confirm()">
          {{ 'CONFIRM' | translate }}
        </button>
      }
      <button type="button" class="button second" actions id="choose-address-cancel-button" (click)="dialog.cancel()">
        {{ 'Cancel' | translate }}
      </button>
    </qv-dialog>
  `,
})
export class ChooseAddress implements OnInit {
  protected readonly dialog = inject(OpenDialog);
  /** The addresses to choose from, which may still be loading. */
  readonly found = input.required<Promise<ZipCodeAddress[]>>();
  protected addresses?: ZipCodeAddress[];
  protected address?: ZipCodeAddress;

  async ngOnInit(): Promise<void> {
    try {
      this.addresses = await this.found();
    } catch (error) {
      // There is nothing to choose from. An alert tells the shopper about the failed request.
      this.dialog.cancel(error);
    }
  }

  protected confirm(): void {
    const { description: _, locality, text1, ...rest } = this.address!;
    this.dialog.hide({ ...rest, text1: [text1, locality].filter(Boolean).join(', ') } satisfies Address);
  }
}
