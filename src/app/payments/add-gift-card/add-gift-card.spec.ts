import { TestBed } from '@angular/core/testing';
import { Cart } from '../../cart/cart';
import { Config } from '../../frame/config/config';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { display, setDisplay } from '../../frame/filters/display';
import { EnLanguage } from '../../translations/languages';
import type { GiftCards } from '../types';
import { PaymentsService } from '../payments-service';
import { StoredCards } from '../stored-cards';
import { AddGiftCardCtrl } from './add-gift-card';
import { shortenLegalText } from './texts';

const METHODS = [
  { paymentMethodId: 34, name: 'BuyMe' },
  { paymentMethodId: 24, name: 'YoursClub' },
  { paymentMethodId: 30, name: 'Nofshonit', isCvvRequired: true },
  { paymentMethodId: 18, name: 'MaxGiftCard' },
];

/** Opens the dialog for an order that costs 100. The last three digits of a card's number are its balance. */
function open({
  redeemed = {},
  settings = {},
  usedCashback = 0,
}: Partial<Record<'redeemed' | 'settings', object>> & { usedCashback?: number } = {}) {
  const config = { language: EnLanguage, retailerCulture: 'en', retailer: { settings } };
  setDisplay(config as never);
  const hide = vi.fn();
  const getGiftCardBalance = vi.fn(async (_: number, number: string) => ({
    balance: Number(number.slice(-3)),
    token: 't',
  }));
  const addMaxGiftCard = async () => ({ paymentData: { token: 'max', cardNumber: '9', balance: 150 } });
  const total = {
    finalPriceWithTax: 80,
    serviceFee: { finalPriceWithTax: 5 },
    deliveryCost: { finalPriceWithTax: 15 },
  };
  TestBed.configureTestingModule({
    providers: [
      { provide: Cart, useValue: { total } },
      { provide: Config, useValue: config },
      { provide: OpenDialog, useValue: { options: {}, hide, restoreAndKeep: () => undefined } },
      { provide: PaymentsService, useValue: { getGiftCardBalance, addMaxGiftCard } },
      { provide: StoredCards, useValue: { offerAddressForBilling: async () => ({}) } },
    ],
  });
  const fixture = TestBed.createComponent(AddGiftCardCtrl);
  fixture.componentRef.setInput('giftCards', METHODS);
  const details = { giftCards: redeemed, isUsedCashbackPoints: !!usedCashback, userPointsToCashback: usedCashback };
  fixture.componentRef.setInput('details', details);
  const element: HTMLElement = fixture.nativeElement;
  const settle = async () => {
    await fixture.whenStable();
    fixture.detectChanges();
  };
  const press = async (text: string) => {
    [...element.querySelectorAll('button')].find(each => (each.ariaLabel ?? each.textContent)?.includes(text))!.click();
    await settle();
  };
  const type = async (selector: string, value: string | number) => {
    const field = element.querySelector<HTMLInputElement>(selector)!;
    field.value = String(value);
    field.dispatchEvent(new Event('input'));
    await settle();
  };
  const isOffered = (text: string) =>
    [...element.querySelectorAll('button')].some(each => each.textContent?.includes(text) && !each.disabled);
  fixture.detectChanges();
  const answer = () => hide.mock.lastCall?.[0] as GiftCards | undefined;
  const amounts = () => Object.fromEntries(Object.entries(answer() ?? {}).map(([id, { amount }]) => [id, amount]));
  const names = () => [...element.querySelectorAll('.kind span:first-of-type')].map(each => each.textContent);
  return { element, press, type, isOffered, answer, amounts, names, hide, getGiftCardBalance };
}

it('a second gift card can pay at most the amount that is still due', async () => {
  const { press, type, isOffered, element, amounts } = open();
  await press('BUYME');
  await type('[name=number]', '1080');
  await press('Check');
  await press('Yours Club');
  await type('[name=number]', '1090');
  await press('Check');
  await press('Redeem');
  // This card was checked first, when the whole amount was still to be paid.
  await press('BUYME');
  expect(isOffered('Redeem')).toBe(false);
  expect(element.textContent).toContain('higher than what is left to pay');
  await type('amount-field input', 10);
  await press('Redeem');
  await press('Continue to checkout');
  expect(amounts()).toEqual({ 24: 90, 34: 10 });
});

it('if loyalty points pay a part of the order, suggests the rest as the gift card’s amount', async () => {
  const { press, type, getGiftCardBalance, element } = open({ usedCashback: 30 });
  await press('Nofshonit');
  await type('[name=number]', '12a');
  await type('[name=cvv]', '150');
  expect(element.querySelector<HTMLButtonElement>('form button')!.disabled).toBe(true);
  await type('[name=number]', '12');
  await press('Check');
  expect(getGiftCardBalance).toHaveBeenCalledWith(30, '12150');
  expect(element.querySelector<HTMLInputElement>('amount-field input')!.value).toBe('70');
});

it('a gift card never pays more than its balance, even if prices are rounded to tens', async () => {
  const { press, type, element } = open();
  display.retailer!.currencyMinorUnit = 10;
  await press('BUYME');
  await type('[name=number]', '1048');
  await press('Check');
  expect(element.querySelector<HTMLInputElement>('amount-field input')!.value).toBe('40');
});

it('ignores the balance of a gift card if the shopper has changed the card number meanwhile', async () => {
  const { press, type, isOffered, element, getGiftCardBalance } = open();
  let answer!: (balance: { balance: number; token: string }) => void;
  getGiftCardBalance.mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
  await press('BUYME');
  await type('[name=number]', '1050');
  await press('Check');
  await type('[name=number]', '1051');
  answer({ balance: 50, token: 'of 1050' });
  await type('[name=number]', '1052');
  expect(isOffered('Redeem')).toBe(false);
  getGiftCardBalance.mockRejectedValueOnce({ status: 0 });
  await press('Check');
  expect(element.querySelector('[role=alert]')!.textContent).toContain('Please try again');
});

it('the shopper can enter a second gift card while the balance of the first one is loading', async () => {
  const { press, type, isOffered, element, getGiftCardBalance } = open();
  getGiftCardBalance.mockReturnValueOnce(new Promise(() => undefined));
  await press('BUYME');
  await type('[name=number]', '1050');
  await press('Check');
  await type('[name=number]', '1060');
  await press('Check');
  expect(isOffered('Redeem')).toBe(true);
  await press('Max Gift Card');
  expect(element.textContent).toContain('150.00');
});

const buyMe = { 34: { methodId: 34, amount: 60 } };

it('hides “Continue to checkout” until the shopper has redeemed the gift card that they entered', async () => {
  const { press, type, isOffered } = open({ redeemed: buyMe });
  const canGoOn = () => isOffered('Continue to checkout');
  await press('Yours Club');
  await type('[name=number]', '1020');
  expect(canGoOn()).toBe(true);
  await press('Check');
  expect(canGoOn()).toBe(false);
  await press('Yours Club');
  expect(canGoOn()).toBe(true);
});

it('closing the dialog for gift cards undoes the removal of a card', async () => {
  const { press, hide, answer } = open({ redeemed: buyMe });
  await press('BUYME');
  await press('Remove card');
  await press('Close');
  expect([hide.mock.calls.length, answer()]).toEqual([1, undefined]);
});

it('closing the dialog for gift cards keeps a card that was entered on its provider’s page', async () => {
  const { press, type, amounts, element } = open({ redeemed: buyMe });
  await press('BUYME');
  await press('Remove card');
  await press('Max Gift Card');
  await type('amount-field input', 75);
  await press('Redeem');
  expect(element.textContent).toContain('Please enter CVV to continue');
  await type('[name=cvv]', '123');
  await press('Redeem');
  await press('Close');
  expect(amounts()).toEqual({ 18: 75, 34: 25 });
});

it('offers only the gift cards from the retailer’s settings, in the same order', () => {
  expect(open({ settings: { giftCardOrders: '18,99,34' } }).names()).toEqual(['Max Gift Card', 'BUYME']);
});

it.each([
  [69, 69, false],
  [70, 70, true],
  [71, 73, true],
])('shortens a legal text only if it has more than 70 characters (%i characters)', (length, shown, isLong) => {
  expect([shortenLegalText('x'.repeat(length)).short.length, shortenLegalText('x'.repeat(length)).isLong]).toEqual([
    shown,
    isLong,
  ]);
});
