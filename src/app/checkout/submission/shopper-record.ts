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
import { onDevice } from '../../frame/kept';
import { quietly } from '../../frame/quietly';
import type { PaymentDetails } from '../../payments/types';
import type { OrderRequest } from './types';

/**
 * Stores data of placed orders in the shopper's account, for the next order: phone number, address, area, kind of
 * receipt, store credit number and PayPal account.
 */
@Injectable({ providedIn: 'root' })
export class ShopperRecord {
  private readonly api = inject(Api);
  private readonly chosen = inject(ChosenArea);
  private readonly session = inject(Session);
  private readonly shopperArea = inject(ShopperArea);
  private readonly user = inject(User);

  /** Call this only after the order is placed. Never rejects, because a failure here doesn't affect the order. */
  async storeOrderDetails(order: Partial<OrderRequest>, paid: PaymentDetails = {}): Promise<void> {
    const { address } = order;
    const data = {
      phones: { [PHONE_TYPES.MOBILE]: phoneOf(order) },
      storeCreditAccountNumber: paid.storeCredit,
      paypalAccount: paid.paypalAccount,
      receiptOption: order.receiptOption,
      address: address && { id: address.id, ...toStoredAddress(address) },
    };
    const http = { method: 'PATCH', url: 'retailers/:rid/users/:uid', data };
    await quietly(this.api.request(http, { fireAndForgot: true }));
    await this.storeArea(order);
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
