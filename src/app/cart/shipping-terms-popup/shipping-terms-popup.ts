import { Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Config } from '../../frame/config/config';
import type { RetailerSettings } from '../../frame/config/types';
import { MDesign } from '../../frame/dialogs/m-design';
import { onDevice } from '../../frame/kept';
import type { ShippingTerms } from './shipping-terms';

type Term = NonNullable<RetailerSettings['shippingTermsAndConditions']>[number];

/** The shipping terms as the dialog shows them. */
export interface Terms {
  title?: Term;
  description?: Term;
  conditions: Term[];
}

const TYPES = { TITLE: 1, DESCRIPTION: 2, CONDITION: 3 };
const CONFIRMED_KEY = 'ShippingTermConfirmTime';
const HOLDS_FOR = 300_000;

/**
 * Returns the terms in a language. A part that isn't translated is in the retailer's language, or else in the language
 * with the highest id.
 */
export function selectTerms(entries: unknown, languageId: number, retailerLanguageId?: number): Terms {
  const all = (Array.isArray(entries) ? (entries as Term[]) : []).filter(({ id }) => id);
  const ofType = (type: number): Term[] => {
    const terms = all.filter(({ typeId }) => typeId === type);
    const highest = Math.max(...terms.map(each => each.languageId));
    const found = [languageId, retailerLanguageId, highest].map(id => terms.filter(each => each.languageId === id));
    return found.find(({ length }) => length) ?? [];
  };
  return {
    title: ofType(TYPES.TITLE).at(-1),
    description: ofType(TYPES.DESCRIPTION).at(-1),
    conditions: ofType(TYPES.CONDITION),
  };
}

/**
 * Asks the shopper to accept the retailer's shipping terms, if there are any, unless they have accepted them in the
 * last five minutes.
 */
@Injectable({ providedIn: 'root' })
export class ShippingTermsPopup {
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly state = inject(StateService);

  isShowPopup(): boolean {
    const accepted = Number(onDevice.getItem(CONFIRMED_KEY)) || -Infinity;
    return !!this.config.retailer?.settings.shippingTermsPopupEnable && Date.now() - accepted >= HOLDS_FOR;
  }

  /** Asks the shopper to accept the terms, if necessary. Returns false if they decline, or close the dialog. */
  async showPopup(): Promise<boolean> {
    if (!this.isShowPopup()) return true;
    const { language, retailer } = this.config;
    const terms = selectTerms(retailer!.shippingTermsAndConditions, language.id, retailer!.languageId);
    if (!terms.conditions.length) return true;
    const load = () => import('./shipping-terms').then(m => m.ShippingTerms);
    const isAccepted = await this.design
      .dialog<ShippingTerms, boolean>({ load, inputs: { terms }, clickOutsideToClose: false })
      .catch(() => false);
    if (isAccepted) onDevice.setItem(CONFIRMED_KEY, String(Date.now()));
    return isAccepted;
  }

  /** Like `showPopup`, but opens the screen `stateName` if the shopper doesn't accept the terms. */
  async showWithRedirect(stateName = 'app.home'): Promise<void> {
    if (!(await this.showPopup())) this.state.go(stateName);
  }
}
