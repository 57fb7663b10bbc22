import { TestBed } from '@angular/core/testing';
import { createCart, product } from '../../../testing/cart';
import { CART_LINE_TYPES } from '../../cart/enums';
import { TAG_DATE_CONFIGURATION_TYPE } from '../../product/enums';
import type { ProductTagRelation } from '../../product/product-tag';
import { Session } from '../../account/session';
import { LoginDialog } from '../../account/login-dialog';
import { LoyaltyIFrameDialog } from '../../loyalty/loyalty-iframe-dialog';
import { OrderEdit } from '../../orders/edit/order-edit';
import { Orders } from '../../orders/orders';
import type { Order } from '../../orders/types';
import { SlotChange } from '../../orders/edit/slot-change';
import { CartCheckout } from './cart-checkout';
import { UpdateFromCart } from './update-from-cart';

const TO_CHECKOUT = 'app.cart.checkout';

/** Taps the checkout button with products worth 10 each in the cart. */
async function press({
  lines = 1,
  settings = {},
  user = {},
  area = {},
  isGuest = false,
  isSaving = false,
  isLeaving = false,
  isLeavingLate = false,
  missing = 0,
  tags = [] as ProductTagRelation[],
  orderInEdit = null as Order | null,
  isAnswered = true,
  isLoginGivenUp = false,
  /** Another device has added products to the cart, which come with the back end's next response. */
  isShared = false,
  /** Every dialog is closed without an answer. */
  isDismissing = false,
  /** Another device has updated the order with the contents of another cart. */
  isUpdated = false,
  /** The remaining credit of the shopper. The delivery fee is 5. */
  credit = undefined as number | undefined,
  ageRestriction = 0,
  isOldEnough = false,
}) {
  const endEdit = vi.fn(async () => undefined);
  const goToLoginDialog = vi.fn(async () => (isLoginGivenUp ? Promise.reject() : undefined));
  let [isInCart, isRead] = [true, false];
  const getOrderDetails = async () => {
    isRead = true;
    isInCart = !isLeaving;
    return isAnswered ? { ...orderInEdit, ...(isUpdated && { cartId: 99 }) } : null;
  };
  const made = createCart({
    answer: async ({ url }) => {
      if (isLeaving && url.endsWith('last-minute-recommendations')) isInCart = false;
      if (isLeavingLate && isRead) isInCart = false;
      const there = [2, 3].map(id => ({ retailerProductId: id, quantity: 1, product: product(id) }));
      return isShared && isRead ? { cart: { id: 7, editOrderId: 5, lines: there } } : {};
    },
    config: {
      retailer: { settings: { minimumOrderPrice: '0', ...settings } },
      getBranchArea: () => ({ id: 1, deliveryTypeId: 1, ...area }),
    },
    providers: [
      { provide: LoginDialog, useValue: { goToLoginDialog } },
      { provide: LoyaltyIFrameDialog, useValue: { showIfMustJoin: async () => false } },
      { provide: OrderEdit, useValue: { catchUpWithCart: async () => false, endEdit } },
      { provide: Orders, useValue: { orderInEdit, getOrderDetails } },
      { provide: SlotChange, useValue: { dropTriedSlot: async () => undefined } },
    ],
  });
  Object.assign(TestBed.inject(Session), { getUserLoginData: () => (isGuest ? undefined : { uid: 1 }) });
  Object.assign(made.user, {
    settings: {},
    getUserSettings: async () => user,
    isCreditCustomer: credit !== undefined,
    creditCustomerRemainingSum: credit,
  });
  if (credit !== undefined) {
    await made.cart.addLine({ product: product(-1, { regularPrice: 5 }), type: CART_LINE_TYPES.DELIVERY });
  }
  const branch = { isVisible: true, isActive: true, ageRestriction };
  const family = { id: 1, categoriesPaths: [[{ id: 1 }]] };
  await made.cart.addLines(
    Array.from({ length: lines }, (_, at) => ({
      product: product(at + 1, { ...branch, isOutOfStock: at < missing }, { family, productTagsData: at ? [] : tags }),
    })),
  );
  Object.assign(made.server, { cartId: 7, editOrderId: orderInEdit && orderInEdit.id });
  Object.assign(made.state, { is: () => isInCart });
  if (isSaving) void made.cart.init();
  if (isDismissing) made.dialog.mockRejectedValue(undefined);
  if (isOldEnough) made.dialog.mockResolvedValue(true as never);
  await TestBed.inject(CartCheckout).start();
  const sent = made.requests.flatMap(({ data }) => data?.lines ?? []);
  const [asked, left] = [made.dialog, endEdit].map(({ mock }) => mock.calls.length);
  return { asked, left, went: made.state.go.mock.calls[0]?.[0], goToLoginDialog, sent };
}

describe('the checkout button', () => {
  afterEach(() => localStorage.clear());

  it.each<[string, Parameters<typeof press>[0], string | undefined]>([
    ['opens the checkout', {}, TO_CHECKOUT],
    ['waits until the cart is saved, then opens the checkout', { isSaving: true }, TO_CHECKOUT],
    [
      'shows an alert if the cart costs less than the retailer’s minimum',
      { settings: { minimumOrderPrice: '11' } },
      undefined,
    ],
    ['shows an alert if the cart costs less than the area’s minimum', { area: { deliveryMinimumCost: 11 } }, undefined],
    [
      'opens the checkout below the area’s minimum if the shopper’s personal minimum is 0',
      { area: { deliveryMinimumCost: 11 }, user: { personalMinOrderLimit: 0 } },
      TO_CHECKOUT,
    ],
  ])('%s', async (_name, setup, expected) => {
    const { went, asked } = await press(setup);
    expect([went, asked]).toEqual([expected, expected ? 0 : 1]);
  });

  it.each([
    ['opens the checkout if all products are in stock', 0, TO_CHECKOUT, 0],
    ['removes a product that is out of stock, then opens the checkout', 1, TO_CHECKOUT, 1],
    ['doesn’t open the checkout if all products are out of stock', 2, undefined, 1],
  ])('%s', async (_, missing, expected, asked) => {
    const { sent, ...made } = await press({ lines: 2, missing });
    expect([made.went, made.asked]).toEqual([expected, asked]);
    expect(sent.filter(line => 'quantity' in line)).toHaveLength(2);
    expect(sent.filter(line => 'delete' in line)).toHaveLength(missing);
  });

  const tooLate = {
    settings: { updateOrderType: '2', maxHourForOrderUpdate: '0' },
    orderInEdit: { id: 5, statusId: 1 as const, shippingTimeFrom: '2020-01-01' },
  };

  it('shows an alert if it is too late to update the order being edited', async () => {
    const { asked, went } = await press(tooLate);
    expect([went, asked]).toEqual([undefined, 1]);
  });

  it.each([
    ['the checkout opens', {}],
    ['the order is updated', tooLate],
  ])('opens no screen or dialog if the shopper leaves the cart before %s', async (_, setup) => {
    const { asked, went } = await press({ ...setup, isLeaving: true });
    expect([went, asked]).toEqual([undefined, 0]);
  });

  describe('while an order is being edited', () => {
    const orderInEdit: Order = { id: 5, statusId: 1, shippingTimeTo: '2999-01-01T10:00:00Z' };
    const start = vi.spyOn(UpdateFromCart.prototype, 'start').mockResolvedValue();
    beforeEach(() => start.mockClear());
    const notThen = {
      typeId: 9,
      isActive: true,
      sellDaysType: TAG_DATE_CONFIGURATION_TYPE.DATE_RAGE,
      sellDaysUnavailableDateRange: { start: '2998-12-31', end: '2999-01-02' },
    } as ProductTagRelation;

    it.each([
      ['updates the order', {}, 1],
      [
        'doesn’t update the order if the shopper leaves the screen while the cart is being saved',
        { isLeavingLate: true },
        0,
      ],
      ['doesn’t update the order if another device has already updated it', { isUpdated: true }, 0],
      ['updates the order if the shopper’s credit just covers the price and the delivery fee', { credit: 25 }, 1],
      ['doesn’t update the order if the shopper’s credit doesn’t cover the delivery fee', { credit: 24 }, 0],
    ])('%s', async (_, setup, updates) => {
      const { went } = await press({ lines: 2, tags: [notThen], orderInEdit, ...setup });
      expect([went, start.mock.calls.length]).toEqual([undefined, updates]);
    });

    it('doesn’t ask about products that aren’t sold on the next day if the slot ends at midnight', async () => {
      const slot = { shippingTimeFrom: '2998-12-30T22:00:00Z', shippingTimeTo: '2998-12-31T00:00:00Z' };
      const { asked } = await press({ lines: 2, tags: [notThen], orderInEdit: { ...orderInEdit, ...slot } });
      expect(asked).toBe(0);
    });

    it.each([
      ['updates the order once the shopper has confirmed their age', true, 1],
      ['doesn’t update the order if the shopper doesn’t confirm their age', false, 0],
    ])('if another device has added beer, %s', async (_, isOldEnough, updates) => {
      const { asked } = await press({ orderInEdit, ageRestriction: 18, isOldEnough });
      expect([asked, start.mock.calls.length]).toEqual([1, updates]);
    });

    it('if another device adds products, the update still uses the price that the shopper has seen', async () => {
      await press({ lines: 2, tags: [notThen], orderInEdit, isShared: true });
      expect(start).toHaveBeenCalledWith(orderInEdit, 10, undefined);
    });

    it.each([
      ['confirms', false],
      ['dismisses', true],
    ])(
      'ends the edit after the shopper %s the alert that the store is already packing the order',
      async (_, isDismissing) => {
        const { asked, left } = await press({ orderInEdit: { ...orderInEdit, statusId: 6 }, isDismissing });
        expect([asked, left, start.mock.calls.length]).toEqual([1, 1, 0]);
      },
    );

    it('doesn’t update the order if the back end’s response is empty', async () => {
      const log = vi.spyOn(console, 'error').mockReturnValue();
      const { went } = await press({ orderInEdit, isAnswered: false });
      log.mockRestore();
      expect([went, start.mock.calls.length]).toEqual([undefined, 0]);
    });
  });

  it.each([
    ['closes', false],
    ['cancels', true],
  ])('doesn’t open the checkout for a guest who %s the login dialog', async (_, givenUp) => {
    const { went, goToLoginDialog } = await press({ isGuest: true, isLoginGivenUp: givenUp });
    expect([went, goToLoginDialog.mock.calls.length]).toEqual([undefined, 1]);
    await vi.waitFor(() => expect(sessionStorage.getItem('checkoutBegun')).toBeNull());
  });

  it.each([
    ['opens the checkout with 2 products', 2, TO_CHECKOUT],
    ['doesn’t open the checkout with 3 products', 3, undefined],
  ])('if express delivery is limited to 2 products, %s', async (_, lines, expected) => {
    Object.assign(localStorage, { zentaroModeToggle: '2', zentaroAreaSupportedExpressDelivery: 'true' });
    const settings = {
      mobileExpressDelivery: '{"isActive":true}',
      productLimitInCart: '{"isActive":true,"itemLimitExceededWarning":{"maxProduct":2}}',
    };
    expect((await press({ lines, settings })).went).toBe(expected);
  });
});
