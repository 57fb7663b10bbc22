import { ComponentFixture, TestBed } from '@angular/core/testing';
import { CartSetup, createCart, product } from '../../../testing/cart';
import { setDisplay } from '../../frame/filters/display';
import { EnLanguage } from '../../translations/languages';
import type { Product } from '../../product/product';
import { beginNextCart } from '../ordered-cart';
import type { NewLine } from '../types';
import { shownAmount } from './amount';
import { QvLineQuantity, Step } from './line-quantity';

// The table of units doesn't contain the first of these names.
const config = { defaultWeightUnitNames: { 1: 'ק.ג.', 2: 'kg' } };
const kilos = (more: Partial<Product> = {}) => product(1, {}, { isWeighable: true, unitResolution: 0.5, ...more });

describe('the quantity shown for a cart line', () => {
  beforeEach(() => setDisplay({ ...config, language: EnLanguage, retailerCulture: 'en', retailer: {} }));

  it.each<[string, Partial<NewLine> & { quantity: number }, string]>([
    ['counts pieces if the product isn’t weighed', { quantity: 3 }, '3 by 1'],
    [
      'is in grams below 1 kg if it changes in small steps',
      { quantity: 0.5, product: kilos({ unitResolution: 0.1 }) },
      '500 g by 100',
    ],
    ['is in kilograms from 1 kg on', { quantity: 1.2, product: kilos({ unitResolution: 0.1 }) }, '1.2 kg by 0.1'],
    [
      'has as many decimals as the step needs',
      { quantity: 1.25, product: kilos({ unitResolution: 0.125 }) },
      '1.25 kg by 0.125',
    ],
    ['is in kilograms if it changes in large steps', { quantity: 0.5, product: kilos() }, '0.5 kg by 0.5'],
    [
      'counts pieces if a product sold both ways is bought by unit',
      { quantity: 2, product: kilos({ weight: 0.2 }), soldBy: 'Unit' },
      '2 by 1',
    ],
    [
      'is a weight if a product sold both ways is bought by weight',
      { quantity: 2, product: kilos({ weight: 0.2 }), soldBy: 'Weight' },
      '2 kg by 0.5',
    ],
    ['counts cases even of a weighed product', { quantity: 2, product: kilos(), isCase: true }, '2 by 1'],
  ])('%s', (_name, line, expected) => {
    const { value, step, unit } = shownAmount({ product: product(1), ...line });
    expect([value, unit?.names.en[0], 'by', step].filter(Boolean).join(' ')).toBe(expected);
  });
});

describe('the quantity stepper', () => {
  beforeEach(() => vi.useFakeTimers());
  afterEach(() => vi.useRealTimers());

  async function show(line: NewLine, inputs: Record<string, unknown> = {}, setup: CartSetup = {}) {
    const made = createCart({ ...setup, config: { ...config, ...setup.config } });
    const stored = (await made.cart.addLine({ quantity: 1, ...line }))!;
    const fixture = TestBed.createComponent(QvLineQuantity);
    fixture.componentRef.setInput('line', stored);
    for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
    fixture.detectChanges();
    await vi.advanceTimersByTimeAsync(1000);
    made.told.length = made.requests.length = 0;
    const names = () => made.told.map(([name]) => name);
    return { ...made, names, line: stored, fixture, ...controls(fixture) };
  }

  function controls(fixture: ComponentFixture<QvLineQuantity>) {
    const find = <E extends HTMLElement>(selector: string) => fixture.nativeElement.querySelector(selector) as E;
    const tap = (selector: string, times = 1) => {
      while (times--) find(selector).click();
      fixture.detectChanges();
    };
    return {
      plus: (times?: number) => tap('.action-increase', times),
      minus: (times?: number) => tap('.action-decrease', times),
      type: (text: string) => {
        const box = find<HTMLInputElement>('input');
        box.focus();
        box.value = text;
        box.dispatchEvent(new Event('input'));
      },
      /** Returns the text of the input field, with the unit. */
      shown: () => {
        fixture.detectChanges();
        return [find<HTMLInputElement>('input').value, find('small')?.textContent].filter(Boolean).join(' ');
      },
      leave: () => find('input').blur(),
      rest: () => vi.advanceTimersByTimeAsync(400),
      /** Waits until a typed quantity is saved. */
      think: () => vi.advanceTimersByTimeAsync(2000),
    };
  }

  it('shows the new total after every tap, but saves quick taps as one change', async () => {
    const { line, cart, names, told, minus, plus, rest } = await show({ product: product(1) });
    plus(3);
    await vi.advanceTimersByTimeAsync(0);
    expect([line.quantity, cart.total.finalPriceForView]).toEqual([4, 40]);
    expect(names()).not.toContain('cart.lines.quantityChanged');
    minus();
    await rest();
    const changes = told.filter(([name]) => name === 'cart.lines.quantityChanged.click');
    expect(changes.map(([, change]) => change)).toMatchObject([{ direction: 'increase' }]);
    expect(names().filter(name => name === 'cart.change')).toHaveLength(4);
  });

  it('saves a typed number only once, even if the shopper types it slowly', async () => {
    const { names, told, type, rest, think } = await show({ product: product(1), quantity: 3 });
    for (const text of ['6', '60', '600']) {
      type(text);
      await rest();
      await rest();
      expect(names()).not.toContain('cart.lines.quantityChanged');
    }
    await think();
    expect(told.filter(([name]) => name === 'cart.lines.quantityChanged')).toMatchObject([
      ['cart.lines.quantityChanged', { lines: [{ quantity: 600 }] }],
    ]);
  });

  it.each([
    ['saves the last tap if the shopper leaves the screen', false, ['cart.lines.quantityChanged.click']],
    ['saves nothing if the cart is emptied right after a tap', true, []],
  ])('%s', async (_name, isCleared, expected) => {
    const { cart, fixture, names, plus } = await show({ product: product(1) });
    plus();
    if (isCleared) void cart.clear(true);
    fixture.destroy();
    await vi.advanceTimersByTimeAsync(1000);
    expect(names().filter(name => name === 'cart.lines.quantityChanged.click')).toEqual(expected);
  });

  it.each<[string, 'plus' | 'minus', number, number]>([
    ['“+” from 1 to 2', 'plus', 4, 2],
    ['“+” from 0 to 1', 'plus', 5, 1],
    ['“-” from 3 to 2', 'minus', 2, 2],
  ])('right after an order, a tap changes the quantity in the next cart (%s)', async (_name, tap, ordered, left) => {
    const made = await show({ product: product(1), quantity: 3 });
    made.plus(2);
    beginNextCart(made.cart, { [made.line.id]: ordered });
    made[tap]();
    await made.rest();
    expect(made.cart.lines[made.line.id]).toMatchObject({ quantity: left, removed: false });
  });

  it('keeps a new quantity if the back end responds with the old one before the new one is saved', async () => {
    const lines = [{ retailerProductId: 1, quantity: 1 }];
    const answer = async () => ({ cart: { id: 7, lines } });
    const { line, cart, plus } = await show({ product: product(1) }, {}, { answer });
    plus();
    await cart.init();
    expect(line.quantity).toBe(2);
  });

  it('marks a line as removed at 0, even if the back end still responds with the old quantity', async () => {
    const answer = async () => ({ cart: { id: 7, lines: [{ retailerProductId: 1, quantity: 1 }] } });
    const inputs = { allowTemporaryDeletion: true };
    const { cart, line, minus, rest } = await show({ product: product(1) }, inputs, { answer });
    minus();
    await cart.init();
    await rest();
    expect(cart.lines[line.id]).toMatchObject({ removed: true, quantity: 0 });
  });

  it.each<[string, NewLine, string, number[], string]>([
    ['an empty field changes nothing', { product: product(1), quantity: 12 }, '|3', [12, 3], '3'],
    ['an emptied field gets the old quantity back', { product: product(1), quantity: 3 }, '1|12|', [1, 12, 12], '3'],
    ['0 removes the line when the shopper leaves the field', { product: product(1), quantity: 3 }, '0', [3], ''],
    ['half a piece is refused', { product: product(1), quantity: 3 }, '1|1.|1.5|1,5', [1, 1, 1, 1], '3'],
    ['a weight between two steps is refused', { product: kilos() }, '0.3', [1], '1 kg'],
    ['half a kilogram is accepted', { product: kilos() }, '0|0.|0.5', [1, 1, 0.5], '0.5 kg'],
    ['a decimal comma is accepted', { product: kilos() }, '1|1,|1,5', [1, 1, 1.5], '1.5 kg'],
    ['Arabic digits are accepted', { product: kilos() }, '٢٫٥', [2.5], '2.5 kg'],
    ['a leading zero is ignored', { product: product(1), quantity: 3 }, '05', [5], '5'],
  ])('applies a typed quantity once it is valid (%s)', async (_name, incoming, texts, quantities, left) => {
    const { line, cart, type, rest, shown, leave } = await show(incoming);
    const counted: number[] = [];
    for (const text of texts.split('|')) {
      type(text);
      await rest();
      expect(shown().split(' ')[0]).toBe(text);
      counted.push(line.quantity);
    }
    expect(counted).toEqual(quantities);
    leave();
    await rest();
    expect(line.id in cart.lines ? shown() : '').toBe(left);
  });

  it('doesn’t switch between grams and kilograms while the shopper types', async () => {
    const { line, type, rest, shown, leave } = await show({ product: kilos({ unitResolution: 0.1 }), quantity: 2 });
    for (const text of ['0.5', '0.', '0.8']) {
      type(text);
      await rest();
      expect(shown()).toBe(`${text} kg`);
    }
    leave();
    expect([line.quantity, shown()]).toEqual([0.8, '800 g']);
  });

  it('shows an alert with the allowed steps when the shopper leaves an invalid weight in the field', async () => {
    const { line, type, rest, dialog, leave } = await show({ product: kilos({ unitResolution: 0.25 }), quantity: 2 });
    Object.assign(line, { totalGifts: 3 });
    type('0.8');
    await rest();
    expect(dialog).not.toHaveBeenCalled();
    leave();
    await rest();
    expect(dialog.mock.calls).toEqual([
      [{ title: 'Quantity limitation', content: 'Please enter a multiple of 0.25 kg' }],
    ]);
    expect(line).toMatchObject({ quantity: 2, totalGifts: 3 });
  });

  it('adds a whole pack with each tap on “+”, but accepts any typed number', async () => {
    const packed = product(1, { packQuantity: 4, packPrice: 10 });
    const { line, plus, type, rest } = await show({ product: packed, quantity: 4 }, { isPack: true });
    plus();
    await rest();
    expect(line.quantity).toBe(8);
    type('5');
    await rest();
    expect(line.quantity).toBe(5);
  });

  it('restores a removed product when the shopper types a quantity for it', async () => {
    const apples = product(1, {}, { isWeighable: true, weight: 0.2, unitResolution: 0.25, soldBy: 'Weight' });
    const { line, cart, type, think } = await show(
      { product: apples, soldBy: 'Weight' },
      { allowTemporaryDeletion: true },
    );
    line.soldBy = 'Weight';
    cart.removeLine(line);
    type('2');
    await think();
    expect([line.quantity, line.soldBy, line.removed]).toEqual([2, 'Weight', false]);
  });

  it.each([
    ['deletes the line by default', {}, false],
    ['only marks the line as removed if `allowTemporaryDeletion` is set', { allowTemporaryDeletion: true }, true],
  ])('when the quantity drops to 0, %s', async (_name, inputs, stays) => {
    const { line, cart, minus, plus, rest } = await show({ product: product(1) }, inputs);
    minus();
    await rest();
    expect([line.id in cart.lines, !!line.removed]).toEqual([stays, stays]);
    if (!stays) return;
    plus();
    await rest();
    expect([line.quantity, line.removed]).toEqual([1, false]);
  });

  it('doesn’t change the cart if the parent component handles the taps', async () => {
    const { line, fixture, names, plus, minus, rest } = await show({ product: product(1) });
    const takeOver = vi.fn((step: Step) => step.preventCart());
    fixture.componentInstance.plus.subscribe(takeOver);
    fixture.componentInstance.minus.subscribe(takeOver);
    plus();
    minus();
    await rest();
    expect([takeOver.mock.calls.length, line.quantity, names()]).toEqual([2, 1, []]);
  });

  it('stops at the limit for heavy packages, and opens a dialog', async () => {
    const heavyLimits = {
      heavyPackageLimits: [{ productTagId: 5, maxQuantity: 2 }],
      mapOfProductTagProducts: { 5: [1001] },
    };
    const { line, dialog, plus, rest } = await show({ product: product(1) }, {}, { heavyLimits });
    plus(2);
    await rest();
    expect([line.quantity, dialog.mock.calls.length]).toEqual([2, 1]);
  });
});
