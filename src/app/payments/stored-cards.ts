import { Injectable, inject } from '@angular/core';
import type { Address, UserSettings } from '../account/types';
import { User } from '../account/user';
import { compiledUserAddress, streetLine } from '../areas/address-text';
import { Api } from '../frame/api/api';
import { isOutage } from '../frame/api/outage';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { offerRetry } from '../frame/dialogs/offer-retry';
import { insist } from '../frame/later';
import { PaymentsService } from './payments-service';
import type { AddCardOptions } from './types';
import { wait } from '../frame/wait';

/** The back end hears from the provider which cards there are. */
const UNTIL_KNOWN_MS = 1000;

/** The cards that the back end keeps for the shopper, wherever they are added and removed. */
@Injectable({ providedIn: 'root' })
export class StoredCards {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly payments = inject(PaymentsService);
  private readonly user = inject(User);
  /** How often the shopper's record had been read when they stopped waiting for it. */
  private missedAt?: number;

  /** The shopper's record doesn't show yet what was done on a payment page: it couldn't be read since. */
  get isBehind(): boolean {
    return this.missedAt === this.user.timesRead && !!this.user.unread;
  }

  /** Answers the shopper's record as it is once the card page has closed, with or without a new card. */
  async addCreditCard(address?: Address): Promise<UserSettings> {
    await this.payments.addCreditCard(await this.askBillingAddress(address));
    return this.readAgain();
  }

  async addEBTCard(): Promise<UserSettings> {
    await this.payments.addEBTCard();
    return this.readAgain();
  }

  async removeCard(cardId: number): Promise<UserSettings> {
    await this.api.request({ method: 'DELETE', url: '/retailers/:rid/users/:uid/removecard', data: { cardId } });
    return this.readAgain();
  }

  /** What was done on a payment page seems to have failed until it is read, and would be done twice: an outage isn't the end. */
  async readAgain(): Promise<UserSettings> {
    this.missedAt = undefined;
    await wait(UNTIL_KNOWN_MS);
    for (;;) {
      const settings = await this.user.getUserSettings(true, { ownLoading: true });
      const { unread } = this.user;
      if (unread && isOutage(unread) && (await offerRetry(this.design, unread))) continue;
      if (unread) this.missedAt = this.user.timesRead;
      return settings;
    }
  }

  /**
   * What a card page may know of an address, the shopper's first unless said otherwise. Where the retailer wants it the
   * shopper is asked; rejects without a reason when they think better of it.
   */
  async askBillingAddress(address?: Address): Promise<AddCardOptions> {
    const user = await this.user.getUserSettings();
    const text = compiledUserAddress(user, address);
    if (!this.config.retailer?.settings.useDeliveryAddressAsBilling || !text) return {};
    const load = () => import('./use-delivery-address-as-billing').then(m => m.UseDeliveryAddressAsBilling);
    const sendUserAddress = (await this.design.dialog({ load, inputs: { compiledUserAddress: text } })) as boolean;
    const billing = address ?? user.addresses![0];
    const { city = '', country = '', countryCode = '' } = billing;
    const { getCountryCode } = await insist(() => import('../areas/countries'));
    return {
      sendUserAddress,
      address: streetLine(billing),
      city,
      country,
      countryCode: country ? (getCountryCode(country) ?? '') : countryCode,
    };
  }
}
