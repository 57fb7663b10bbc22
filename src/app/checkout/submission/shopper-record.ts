import { Injectable, inject } from '@angular/core';
import { PHONE_TYPES } from '../../account/enums';
import { Session } from '../../account/session';
import type { Phone } from '../../account/types';
import { User } from '../../account/user';
import { ChosenArea } from '../../areas/chosen-area';
import { toStoredAddress } from '../../areas/address-form/fields';
import { DELIVERY_TYPES } from '../../areas/enums';
import { ShopperArea } from '../../areas/shopper-area';
import { Api } from '../../frame/api/api';
import type { ApiOptions } from '../../frame/api/types';
import { onDevice } from '../../frame/kept';
import { quietly } from '../../frame/quietly';
import type { PaymentDetails } from '../../payments/types';
import { storeDetails } from '../address/given-details';
import { DraftOrigin } from '../draft-origin';
import type { OrderRequest } from './types';

/**
 * Stores data of orders in the shopper's account: phone number, address, area, kind of receipt, store credit number and
 * PayPal account. The next order begins with them.
 */
@Injectable({ providedIn: 'root' })
export class ShopperRecord {
  private readonly api = inject(Api);
  private readonly chosen = inject(ChosenArea);
  private readonly origin = inject(DraftOrigin);
  private readonly session = inject(Session);
  private readonly shopperArea = inject(ShopperArea);
  private readonly user = inject(User);

  /**
   * Call this before the shopper pays. If their account has no mobile phone or no address yet, stores those of the
   * order, because the back end and the payment pages may need them. Keeps those that the account has, because the
   * shopper may still give up the order. Rejects without an alert if the request fails.
   */
  async completeAccount(order: Partial<OrderRequest>, paid?: PaymentDetails): Promise<void> {
    const { addresses, phones } = this.user.settings;
    const data = this.accountData(order, paid);
    if (phones?.some(({ typeVal, phoneNumber }) => typeVal === PHONE_TYPES.MOBILE && phoneNumber)) delete data.phones;
    if (addresses?.[0]?.text1 || addresses?.[0]?.street) delete data.address;
    if (!data.phones && !data.address) return;
    await this.send(data, { hideError: true });
    // If the shopper corrects them in the account later, what they have typed here mustn't replace that.
    const inAccount = { ...(data.address && { address: undefined }), ...(data.phones && { mobilePhone: undefined }) };
    storeDetails(inAccount, this.session.getUserLoginData()?.uid);
    void this.origin.acceptOwnChange();
  }

  /** Call this only after the order is placed. Never rejects, because a failure here doesn't affect the order. */
  async storeOrderDetails(order: Partial<OrderRequest>, paid?: PaymentDetails): Promise<void> {
    await quietly(this.send(this.accountData(order, paid), { fireAndForgot: true }));
    await this.storeArea(order);
  }

  private accountData(order: Partial<OrderRequest>, paid: PaymentDetails = {}) {
    const { address } = order;
    const id = address?.id ?? this.user.settings.addresses?.[0]?.id;
    // The address of a pin on the map has no place id. Without the null, the account would keep that of the last address.
    const place = { externalPlaceId: address?.externalPlaceId ?? null };
    return {
      phones: { [PHONE_TYPES.MOBILE]: phoneOf(order) } as Record<number, Phone> | undefined,
      storeCreditAccountNumber: paid.storeCredit,
      paypalAccount: paid.paypalAccount,
      receiptOption: order.receiptOption,
      address: address && { id, ...toStoredAddress(address), ...place },
    };
  }

  private send(data: object, options: ApiOptions): Promise<unknown> {
    return this.api.request({ method: 'PATCH', url: 'retailers/:rid/users/:uid', data }, options);
  }

  private async storeArea({ areaId }: Partial<OrderRequest>): Promise<void> {
    const area = this.chosen.branch?.areas?.find(({ id }) => id === areaId);
    const { uid } = this.session.getUserLoginData() ?? {};
    // The area of a pick-and-go order says nothing about where the next order goes.
    if (area?.deliveryTypeId === DELIVERY_TYPES.PICK_AND_GO) return;
    // The shopper may have logged out during the request.
    if (!uid || !area || area.id === this.user.settings.areaId) return;
    onDevice.setItem('areaId', String(area.id));
    onDevice.setItem('area', area.name ?? '');
    await this.shopperArea.storeInAccount(area);
  }
}

/** Returns the order's phone number in the format of the shopper's account. */
function phoneOf({ customPhoneValidation, phoneNumber, phoneNumberObject = {} }: Partial<OrderRequest>): Phone {
  const { customPhoneNumber, areaCode = '', countryCode, phoneId } = phoneNumberObject;
  const typeVal = PHONE_TYPES.MOBILE;
  if (!customPhoneValidation || !customPhoneNumber) return { phoneNumber, typeVal };
  return { phoneNumber: areaCode + customPhoneNumber, typeVal, areaCode, countryCode, phoneId, customPhoneNumber };
}
