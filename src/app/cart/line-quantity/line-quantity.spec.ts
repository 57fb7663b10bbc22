import { ComponentFixture, TestBed } from '@angular/core/testing';
import { CartSetup, createCart, product } from '../../../testing/cart';
import { useDisplay } from '../../frame/filters/display';
import { EnLanguage } from '../../translations/languages';
import type { Product } from '../../product/product';
import { beginNextCart } from '../ordered-cart';
import type { NewLine } from '../types';
import { shownAmount } from './amount';
import { QvLineQuantity, Step } from './line-quantity';

const config = { defaultWeightUnitNames: { 2: 'kg' } };
const kilos = (more: Partial<Product> = {}) => product(1, {}, { isWeighable: true, unitResolution: 0.5, ...more });

describe('a quantity as the shopper reads it', () => {
  beforeEach(() => useDisplay({ ...config, language: EnLanguage, retailerCulture: 'en', retailer: {} }));

  it.each<[string, Partial<NewLine> & { quantity: number }, string]>([
    ['pieces', { quantity: 3 }, '3 by 1'],
    ['grams', { quantity: 0.5, product: kilos({ unitResolution: 0.1 }) }, '500 g by 100'],
    ['kilograms from the first one on', { quantity: 1.2, product: kilos({ unitResolution: 0.1 }) }, '1.2 kg by 0.1'],
    ['larger steps', { quantity: 0.5, product: kilos() }, '0.5 kg by 0.5'],
    ['pieces of what could be weighed', { quantity: 2, product: kilos({ weight: 0.2 }), soldBy: 'Unit' }, '2 by 1'],
    ['weight of what has pieces', { quantity: 2, product: kilos({ weight: 0.2 }), soldBy: 'Weight' }, '2 kg by 0.5'],
    ['cases of what is weighed', { quantity: 2, product: kilos(), isCase: true }, '2 by 1'],
  ])('%s', (_name, line, expected) => {
    const { value, step, unit } = shownAmount({ product: product(1), ...line });
    expect([value, unit?.names.en[0], 'by', step].filter(Boolean).join(' ')).toBe(expected);
  });
});

describe('the stepper', () => {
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
      /** What the box says, and in which unit. */
      shown: () => {
        fixture.detectChanges();
        return [find<HTMLInputElement>('input').value, find('small')?.textContent].filter(Boolean).join(' ');
      },
      leave: () => find('input').blur(),
      rest: () => vi.advanceTimersByTimeAsync(400),
      /** Long enough that nobody looks for the next key any more. */
      think: () => vi.advanceTimersByTimeAsync(2000),
    };
  }

  it('counts quick taps at once, and tells of them as one change', async () => {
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

  it('takes a number in as a whole, however slowly it is typed', async () => {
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
    ['counts what was tapped last when a tap elsewhere closes it', false, ['cart.lines.quantityChanged.click']],
    ['leaves alone what has left the cart meanwhile', true, []],
  ])('%s', async (_name, isCleared, expected) => {
    const { cart, fixture, names, plus } = await show({ product: product(1) });
    plus();
    if (isCleared) void cart.clear(true);
    fixture.destroy();
    await vi.advanceTimersByTimeAsync(1000);
    expect(names().filter(name => name === 'cart.lines.quantityChanged.click')).toEqual(expected);
  });

  it.each<[string, 'plus' | 'minus', number, number]>([
    ['one more', 'plus', 4, 2],
    ['the first', 'plus', 5, 1],
    ['one less', 'minus', 2, 2],
  ])('counts a tap that comes before the next cart is drawn: %s', async (_name, tap, ordered, left) => {
    const made = await show({ product: product(1), quantity: 3 });
    made.plus(2);
    beginNextCart(made.cart, { [made.line.id]: ordered });
    made[tap]();
    await made.rest();
    expect(made.cart.lines[made.line.id]).toMatchObject({ quantity: left, removed: false });
  });

  it('keeps what is being changed when the server answers meanwhile', async () => {
    const lines = [{ retailerProductId: 1, quantity: 1 }];
    const answer = async () => ({ cart: { id: 7, lines } });
    const { line, cart, plus } = await show({ product: product(1) }, {}, { answer });
    plus();
    await cart.init();
    expect(line.quantity).toBe(2);
  });

  it('leaves what is taken out to be put back, also when the server answers meanwhile', async () => {
    const answer = async () => ({ cart: { id: 7, lines: [{ retailerProductId: 1, quantity: 1 }] } });
    const inputs = { allowTemporaryDeletion: true };
    const { cart, line, minus, rest } = await show({ product: product(1) }, inputs, { answer });
    minus();
    await cart.init();
    await rest();
    expect(cart.lines[line.id]).toMatchObject({ removed: true, quantity: 0 });
  });

  it.each<[string, NewLine, string, number[], string]>([
    ['nothing, then a number', { product: product(1), quantity: 12 }, '|3', [12, 3], '3'],
    ['a number, key by key', { product: product(1), quantity: 3 }, '1|12|', [1, 12, 12], '3'],
    ['none', { product: product(1), quantity: 3 }, '0', [3], ''],
    ['half a piece', { product: product(1), quantity: 3 }, '1|1.|1.5|1,5', [1, 1, 1, 1], '3'],
    ['what isn’t a whole step', { product: kilos() }, '0.3', [1], '1 kg'],
    ['half a kilogram', { product: kilos() }, '0|0.|0.5', [1, 1, 0.5], '0.5 kg'],
    ['a comma', { product: kilos() }, '1|1,|1,5', [1, 1, 1.5], '1.5 kg'],
    ['the digits of another script', { product: kilos() }, '٢٫٥', [2.5], '2.5 kg'],
    ['zeros', { product: product(1), quantity: 3 }, '05', [5], '5'],
  ])('what is typed stays, and counts once it is meant: %s', async (_name, incoming, texts, quantities, left) => {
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

  it('counts in one unit until the box is left', async () => {
    const { line, type, rest, shown, leave } = await show({ product: kilos({ unitResolution: 0.1 }), quantity: 2 });
    for (const text of ['0.5', '0.', '0.8']) {
      type(text);
      await rest();
      expect(shown()).toBe(`${text} kg`);
    }
    leave();
    expect([line.quantity, shown()]).toEqual([0.8, '800 g']);
  });

  it('says why a number doesn’t do once the box is left, which costs the line none of its specials', async () => {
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

  it('taps count packs, but any number may be typed', async () => {
    const packed = product(1, { packQuantity: 4, packPrice: 10 });
    const { line, plus, type, rest } = await show({ product: packed, quantity: 4 }, { isPack: true });
    plus();
    await rest();
    expect(line.quantity).toBe(8);
    type('5');
    await rest();
    expect(line.quantity).toBe(5);
  });

  it('a removed line comes back with what is typed, sold as it was', async () => {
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
    ['leaves a list', {}, false],
    ['stays in the cart, marked, and comes back with one step', { allowTemporaryDeletion: true }, true],
  ])('at 0 a line %s', async (_name, inputs, stays) => {
    const { line, cart, minus, plus, rest } = await show({ product: product(1) }, inputs);
    minus();
    await rest();
    expect([line.id in cart.lines, !!line.removed]).toEqual([stays, stays]);
    if (!stays) return;
    plus();
    await rest();
    expect([line.quantity, line.removed]).toEqual([1, false]);
  });

  it('leaves the cart alone where the list’s owner takes over', async () => {
    const { line, fixture, names, plus, minus, rest } = await show({ product: product(1) });
    const takeOver = vi.fn((step: Step) => step.preventCart());
    fixture.componentInstance.plus.subscribe(takeOver);
    fixture.componentInstance.minus.subscribe(takeOver);
    plus();
    minus();
    await rest();
    expect([takeOver.mock.calls.length, line.quantity, names()]).toEqual([2, 1, []]);
  });

  it('stops at a limit of heavy packages and says so', async () => {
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
