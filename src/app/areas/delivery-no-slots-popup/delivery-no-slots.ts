import { Injectable, inject } from '@angular/core';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { quietly } from '../../frame/quietly';

@Injectable({ providedIn: 'root' })
export class DeliveryNoSlots {
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private noSlotsShown = false;

  /**
   * Tells the shopper that no delivery slot is free, if the retailer has a text for that. Without `force`, does this
   * only once until the app is restarted.
   */
  async showDeliveryNoAvailableSlotsPopup(force = false): Promise<void> {
    const { retailer, language } = this.config;
    const messages = retailer?.shippingNoAvailableSlotsMessages;
    if (!retailer?.settings.shippingNoAvailableSlotsPopupEnable || !Array.isArray(messages)) return;
    if (this.noSlotsShown && !force) return;
    const inLanguage = (id?: number) => messages.findLast(({ languageId }) => languageId === id);
    const message =
      inLanguage(language.id) ?? inLanguage(retailer.languageId) ?? messages.findLast(({ languageId }) => languageId);
    if (!message) return;
    if (!force) this.noSlotsShown = true;
    const load = () => import('./delivery-no-slots-popup').then(m => m.DeliveryNoSlotsPopup);
    await quietly(this.design.dialog({ load, inputs: { title: message.title, text: message.text } }));
  }
}
