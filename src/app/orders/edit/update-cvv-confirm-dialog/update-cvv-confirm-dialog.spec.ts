import { TestBed } from '@angular/core/testing';
import type { CreditCard } from '../../../account/types';
import { User } from '../../../account/user';
import { Cart } from '../../../cart/cart';
import { Config } from '../../../frame/config/config';
import { OpenDialog } from '../../../frame/dialogs/open-dialog';
import { OrderEdit } from '../order-edit';
import { UpdateCvvConfirmDialog } from './update-cvv-confirm-dialog';

const cards: CreditCard[] = [
  { id: 1, lastFourDigits: '1111', isActive: true },
  { id: 2, lastFourDigits: '2222', isActive: true },
  { id: 3, lastFourDigits: '3333' },
];

const slot = { shippingTimeFrom: '2026-03-06T18:00:00Z', shippingTimeTo: '2026-03-06T20:00:00Z' };

async function open(creditCards = cards, isFixed = false) {
  const hide = vi.fn();
  const settings = { creditCards };
  TestBed.configureTestingModule({
    providers: [
      { provide: Cart, useValue: { lines: {}, total: { finalPriceForView: 0 } } },
      { provide: Config, useValue: {} },
      { provide: OpenDialog, useValue: { options: {}, hide, restoreAndKeep: () => undefined } },
      { provide: OrderEdit, useValue: { slot } },
      { provide: User, useValue: { settings, getUserSettings: async () => settings } },
    ],
  });
  const fixture = TestBed.createComponent(UpdateCvvConfirmDialog);
  fixture.componentRef.setInput('lastFourDigits', '2222');
  fixture.componentRef.setInput('isFixed', isFixed);
  fixture.detectChanges();
  await fixture.whenStable();
  const element: HTMLElement = fixture.nativeElement;
  const press = (text: string) => {
    [...element.querySelectorAll('button')].find(({ textContent }) => textContent.includes(text))!.click();
    fixture.detectChanges();
  };
  const type = (cvv: string) => {
    const field = element.querySelector<HTMLInputElement>('#cvv')!;
    field.value = cvv;
    field.dispatchEvent(new Event('input'));
  };
  return { element, press, type, answer: () => hide.mock.calls[0]?.[0] };
}

it('refuses to update an order if the card’s CVV has less than three digits', async () => {
  const { element, press, type, answer } = await open();
  expect(element.textContent).toContain('18:00 - 20:00');
  type('12');
  press('Confirm update');
  expect(answer()).toBeUndefined();
  expect(element.textContent).toContain('has at least 3 digits');
  type('123');
  press('Confirm update');
  expect(answer()).toMatchObject({ creditCard: cards[1], cvv: '123', proceedToCheckout: true, popupAgain: false });
});

it.each([
  ['even if other cards are stored', cards],
  ['even if it is no longer stored', []],
])('if only the card that paid for the order may be charged, offers no other card, %s', async (_, given) => {
  const { element, press, type, answer } = await open(given, true);
  expect([...element.querySelectorAll('li')].map(({ textContent }) => textContent.trim())).toEqual([
    expect.stringContaining('2222'),
  ]);
  expect(element.textContent).not.toContain('Add ');
  type('123');
  press('Confirm update');
  expect(answer()).toMatchObject({ creditCard: { lastFourDigits: '2222' }, proceedToCheckout: true });
});

it.each([
  ['taps “Activate” beside an inactive credit card', 'Activate', cards, true],
  ['taps “Add a credit card”', 'Add a credit card', [], true],
  ['taps “Back to cart”', 'Back to cart', cards, false],
])('the dialog closes without updating the order if the shopper %s', async (_, press, given, popupAgain) => {
  const dialog = await open(given);
  dialog.press(press);
  expect(dialog.answer()).toMatchObject({ proceedToCheckout: false, popupAgain });
});
