import { Component, inject } from '@angular/core';
import { ChosenArea } from '../../areas/chosen-area';
import { Config } from '../../frame/config/config';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { QvRadioOptions } from '../../frame/widgets/radio-options';
import { restoreAndPersistDetails } from '../address/given-details';
import { RECEIPT_TYPE_ID, ReceiptTypeId, SubstitutePreference } from '../enums';
import { OrderDraft } from '../order-draft';
import { offeredSubstitutions } from './offered';

/** Asks the shopper what to do about products that are out of stock, and how they want the receipt. */
@Component({
  selector: 'order-preferences',
  imports: [QvRadioOptions, TranslatePipe],
  templateUrl: './order-preferences.html',
  styles: `
    section {
      display: grid;
      gap: var(--s2);
      margin-block-start: var(--s4);
    }

    h2 {
      font-size: var(--size-m);
    }
  `,
})
export class OrderPreferences {
  protected readonly draft = inject(OrderDraft);
  protected readonly isReceiptOption = inject(Config).retailer?.settings.isReceiptOption;
  protected readonly substitutions = offeredSubstitutions(inject(ChosenArea)).map(id => ({ id }));
  protected readonly receiptOptions = Object.values(RECEIPT_TYPE_ID).map(id => ({ id }));

  constructor() {
    restoreAndPersistDetails(() => {
      const { leaveByTheDoor, receiptOption, substitutePreference } = this.draft;
      return { preferences: { leaveByTheDoor, receiptOption, substitutePreference } };
    });
  }

  protected get substitution(): { id: SubstitutePreference } | undefined {
    return this.substitutions.find(({ id }) => id === this.draft.substitutePreference);
  }

  protected get receipt(): { id: ReceiptTypeId } | undefined {
    return this.receiptOptions.find(({ id }) => id === this.draft.receiptOption);
  }

  protected readonly substitutionLabel = ({ id }: { id: SubstitutePreference }) =>
    translate(`substitute_preference_${id}_label`);

  protected readonly receiptLabel = ({ id }: { id: ReceiptTypeId }) => translate(`receipt_option_title_${id}`);
}
