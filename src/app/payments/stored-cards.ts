import { Injectable, inject } from '@angular/core';
import type { Address, UserSettings } from '../account/types';
import { User } from '../account/user';
import { compiledUserAddress, streetLine } from '../areas/address-text';
import { Api } from '../frame/api/api';
import { isOutage } from '../frame/api/outage';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { offerRetry } from '../frame/dialogs/offer-retry';
import { loadWithRetries } from '../frame/later';
import { PaymentsService } from './payments-service';
import type { AddCardOptions } from './types';
import { wait } from '../frame/wait';

/**
 * How long to wait before loading the cards again, because the card provider first has to tell the back end about a new
 * card.
 */
const UNTIL_KNOWN_MS = 1000;

/** Adds and removes the cards that the back end stores for the shopper. */
@Injectable({ providedIn: 'root' })
export class StoredCards {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly payments = inject(PaymentsService);
  private readonly user = inject(User);
  /**
   * Set if the account couldn't be loaded after a change of the cards. It is the value of `User.timesRead` at that
   * time. When the account has been loaded, that value is higher.
   */
  private missedAt?: number;

  /** Whether the list of cards may be out of date, because the account couldn't be loaded since the last change. */
  get isOutOfDate(): boolean {
    return this.missedAt === this.user.timesRead && !!this.user.unread;
  }

  /**
   * Opens the page for a new card. When the page closes, loads the shopper's account again and returns it, whether a
   * card was added or not.
   */
  async addCreditCard(address?: Address): Promise<UserSettings> {
    await this.payments.addCreditCard(await this.offerAddressForBilling(address));
    return this.reloadAccount();
  }

  async addEBTCard(): Promise<UserSettings> {
    await this.payments.addEBTCard();
    return this.reloadAccount();
  }

  async removeCard(cardId: number): Promise<UserSettings> {
    await this.api.request({ method: 'DELETE', url: '/retailers/:rid/users/:uid/removecard', data: { cardId } });
    return this.reloadAccount();
  }

  /**
   * Loads the shopper's account after a change of the cards or PayPal accounts. If that fails because of an outage,
   * offers to load it again. Without this, the list would still be as before, and the shopper might repeat the change.
   */
  async reloadAccount(): Promise<UserSettings> {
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
   * Asks the shopper whether `address`, or else their first address, may be the billing address of a new card. Returns
   * the options for the card's page: the address and the shopper's decision. They are empty if the retailer doesn't
   * want this, or if the shopper has no address. Rejects if the shopper cancels.
   */
  async offerAddressForBilling(address?: Address): Promise<AddCardOptions> {
    const user = await this.user.getUserSettings();
    const text = compiledUserAddress(user, address);
    if (!this.config.retailer?.settings.useDeliveryAddressAsBilling || !text) return {};
    const load = () => import('./use-delivery-address-as-billing').then(m => m.UseDeliveryAddressAsBilling);
    const sendUserAddress = (await this.design.dialog({ load, inputs: { compiledUserAddress: text } })) as boolean;
    const billing = address ?? user.addresses![0];
    const { city = '', country = '', countryCode = '' } = billing;
    const { getCountryCode } = await loadWithRetries(() => import('../areas/countries'));
    return {
      sendUserAddress,
      address: streetLine(billing),
      city,
      country,
      countryCode: country ? (getCountryCode(country) ?? '') : countryCode,
    };
  }
}
