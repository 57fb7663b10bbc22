import { Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Config } from '../../frame/config/config';
import type { RetailerSettings } from '../../frame/config/types';
import { MDesign } from '../../frame/dialogs/m-design';
import { onDevice } from '../../frame/kept';
import type { ShippingTerms } from './shipping-terms';

type Term = NonNullable<RetailerSettings['shippingTermsAndConditions']>[number];

/** The terms as they are shown. */
export interface Terms {
  title?: Term;
  description?: Term;
  conditions: Term[];
}

const TYPES = { TITLE: 1, DESCRIPTION: 2, CONDITION: 3 };
const CONFIRMED_KEY = 'ShippingTermConfirmTime';
const HOLDS_FOR = 300_000;

/**
 * The terms in a language. Each part that the language lacks comes in the retailer's own one, else in the one with the
 * highest id.
 */
export function termsIn(entries: unknown, languageId: number, retailerLanguageId?: number): Terms {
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

/** Asks the shopper to accept the retailer's shipping terms, where it has some. That holds for five minutes. */
@Injectable({ providedIn: 'root' })
export class ShippingTermsPopup {
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly state = inject(StateService);

  isShowPopup(): boolean {
    const accepted = Number(onDevice.getItem(CONFIRMED_KEY)) || -Infinity;
    return !!this.config.retailer?.settings.shippingTermsPopupEnable && Date.now() - accepted >= HOLDS_FOR;
  }

  /** Answers false when the shopper declines. */
  async showPopup(): Promise<boolean> {
    if (!this.isShowPopup()) return true;
    const { language, retailer } = this.config;
    const terms = termsIn(retailer!.shippingTermsAndConditions, language.id, retailer!.languageId);
    if (!terms.conditions.length) return true;
    const load = () => import('./shipping-terms').then(m => m.ShippingTerms);
    const isAccepted = await this.design
      .dialog<ShippingTerms, boolean>({ load, inputs: { terms }, clickOutsideToClose: false })
      .catch(() => false);
    if (isAccepted) onDevice.setItem(CONFIRMED_KEY, String(Date.now()));
    return isAccepted;
  }

  /** Who declines goes to that screen. */
  async showWithRedirect(stateName = 'app.home'): Promise<void> {
    if (!(await this.showPopup())) this.state.go(stateName);
  }
}
