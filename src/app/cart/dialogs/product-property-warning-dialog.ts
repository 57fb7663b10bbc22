import { Component, inject, input } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe, translate } from '../../frame/filters/translate';

/** Products of an order can't go to a list before their property is chosen, for which the order's page is. */
@Component({
  selector: 'qv-product-property-warning-dialog',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="'Dear customer' | translate" [close]="null">
      <p>{{ 'Product properties need to be selected for' | translate: ':' }} {{ names }}</p>
      <button type="button" class="button" actions (click)="viewDetails()">{{ 'More details' | translate }}</button>
      <button type="button" class="button second" actions (click)="design.cancel()">{{ 'Cancel' | translate }}</button>
    </qv-dialog>
  `,
})
export class ProductPropertyWarningDialog {
  private readonly state = inject(StateService);
  protected readonly design = inject(MDesign);
  readonly orderId = input.required<number>();
  /** The names of the products. */
  readonly linesWithoutPropertySelected = input.required<string[]>();

  protected get names(): string {
    return this.linesWithoutPropertySelected()
      .map(name => translate(name))
      .join(', ');
  }

  protected viewDetails(): void {
    this.design.hide();
    this.state.go('app.singleOrder', { oid: this.orderId() });
  }
}
