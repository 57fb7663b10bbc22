import { TestBed } from '@angular/core/testing';
import { UIRouterGlobals } from '@uirouter/angular';
import { User } from '../../../account/user';
import { Cart } from '../../../cart/cart';
import { Api } from '../../../frame/api/api';
import type { HttpOptions } from '../../../frame/api/http';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { Events } from '../../../frame/events';
import { Root } from '../../../frame/root';
import { UPDATE_ORDER_PAYMENT_TYPE } from '../../../orders/enums';
import { Orders } from '../../../orders/orders';
import { calculateEBTAmounts } from '../../payments/ebt-amounts';
import { PaymentsService } from '../../payments/payments-service';
import type { PaymentDetails } from '../../payments/types';
import type { UpdateOrderCtrl } from '../update';
import { UpdateSubmission } from './update-submission';

const updated = { id: 7 };
const lost = { statusCode: 0 };
const existing = { statusCode: 409, response: { error: 'Already checked out', orderId: 7 } };
const closed = new Error('canceled');

interface Setup {
  answers?: object[];
  details?: PaymentDetails;
  page?: object;
  isEdit?: boolean;
}

/** Presses the last button as often as there are answers. */
async function submit({ answers = [updated], details = {}, page = { paymentToken: 't' }, isEdit = true }: Setup) {
  const sent: Record<string, unknown>[] = [];
  const request = vi.fn(async ({ data }: HttpOptions) => {
    sent.push(data as Record<string, unknown>);
    const answer = answers[sent.length - 1];
    if (answer !== updated) throw answer;
    return answer;
  });
  const pay = vi.fn(async () => {
    if (page instanceof Error) throw page;
    return page;
  });
  const none = { finalPriceWithTax: 0 };
  const total = { calculating: false, finalPriceWithTax: 100, serviceFee: none, deliveryCost: none };
  const cart = { total, sendingSucceeded: true, serverCartId: 9, init: vi.fn() };
  const leaveCart = vi.fn();
  const order = { id: 7, cartId: 5, branchDeliveryTypeId: 1 as const };
  const orders = { orderInEdit: order, lastOrder: null, cancelEdit: vi.fn(async () => undefined), leaveCart };
  const emit = vi.fn();
  const alert = vi.fn(async () => undefined);
  const dialog = vi.fn(async () => false);
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request } },
      { provide: Cart, useValue: cart },
      { provide: Config, useValue: {} },
      { provide: Events, useValue: { emit, on: vi.fn() } },
      { provide: MDesign, useValue: { alert, dialog } },
      { provide: Orders, useValue: orders },
      { provide: PaymentsService, useValue: { payWithCreditCard: pay, initEBTPayment: pay } },
      { provide: Root, useValue: {} },
      { provide: UIRouterGlobals, useValue: { params: { userConfirmationToken: 'approved' } } },
      { provide: User, useValue: {} },
    ],
  });
  const goToState = vi.fn(async (_name: string) => undefined);
  const { EDIT_ORDER_UPDATE: type } = UPDATE_ORDER_PAYMENT_TYPE;
  const frame = {
    order,
    isEdit,
    checkoutInProgress: false,
    checkOrder: () => !!frame.order,
    goToState,
    isRememberCreditCardsMode: false,
    paymentDetails: { paymentMethod: 'CreditCard', ...details },
    ebtCalculatedAmounts: undefined as UpdateOrderCtrl['ebtCalculatedAmounts'],
    updateType: () => ({ type, exitState: 'cart', stateBase: 'update' }),
  };
  if (details.ebt) {
    const part = { totalWithoutTax: 90, totalWithTax: 90, depositWithTax: 0 };
    frame.ebtCalculatedAmounts = calculateEBTAmounts(details.ebt, {
      snap: part,
      cash: part,
      entireCart: part,
    } as never);
  }
  // Each press with a second tap, on a screen that was opened anew.
  while (sent.length < answers.length && frame.order) {
    const submission = TestBed.runInInjectionContext(
      () => new UpdateSubmission(frame as unknown as UpdateOrderCtrl, () => 100),
    );
    await Promise.all([submission.submit(), submission.submit()]);
    if (!sent.length) break;
  }
  return {
    sent,
    paid: pay.mock.calls.length,
    went: goToState.mock.calls.map(([name]) => name),
    isInEdit: !!orders.orderInEdit && !orders.cancelEdit.mock.calls.length,
    left: leaveCart.mock.calls.length,
    told: alert.mock.calls.length + emit.mock.calls.filter(([name]) => name === 'qvApi.error').length,
    asked: dialog.mock.calls.length,
  };
}

const kept = { isInEdit: true, left: 0, went: [] };
const done = { isInEdit: false, left: 1, went: ['update.finish'], told: 0 };
const givenUp = { isInEdit: false, left: 1, went: ['cart'], told: 1 };

it.each<[string, Setup, object]>([
  ['updated', {}, { ...done, paid: 1 }],
  ['updated by the card’s page', { page: { actionResponse: { id: 7 } } }, { ...done, sent: [] }],
  ['the card’s page was closed', { page: closed }, { ...kept, sent: [], told: 0 }],
  ['refused', { answers: [{ statusCode: 400, response: { error: 'No' } }] }, { ...kept, told: 1 }],
  ['failed for good', { answers: [{ statusCode: 500, response: { error: 'No' } }] }, givenUp],
  ['no longer logged in', { answers: [{ statusCode: 401, response: {} }] }, givenUp],
  ['no answer', { answers: [lost] }, { ...kept, told: 1 }],
])('an order in edit is updated whole, or waits as it is: %s', async (_name, setup, expected) => {
  expect(await submit(setup)).toMatchObject(expected);
});

it('after a lost answer the same request goes once more, and nothing is paid twice', async () => {
  const { sent, paid, went } = await submit({ answers: [lost, existing] });
  expect([sent[1] === sent[0], paid, went]).toEqual([true, 1, ['update.finish']]);
});

it('an EBT card pays with a PIN for each part, the credit card pays the rest', async () => {
  const ebt = { fsAmount: 30, cbAmount: 20 };
  const { sent } = await submit({
    details: { paymentMethod: 'EBT', ebt, ebtCard: { id: 61, lastFourDigits: '6161' } },
  });
  expect(sent[0]).toMatchObject({
    newCartId: 9,
    orderId: 7,
    payments: [
      { methodId: 9, typeId: 3, amount: 30, preAuthAmount: 30, creditCardId: 61, token: 't' },
      { methodId: 9, typeId: 4, amount: 20, preAuthAmount: 20, creditCardId: 61, token: 't' },
      { methodId: 2, isMain: false, token: 't' },
    ],
  });
});

it('what the shopper has approved is sent with its token alone; a failure asks whether to try again', async () => {
  const { sent, asked, left } = await submit({ isEdit: false, answers: [{ statusCode: 500, response: {} }] });
  expect([Object.keys(sent[0]), asked, left]).toEqual([['userConfirmationToken', 'payments'], 1, 0]);
});
