import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import {
  ArLanguage,
  EnLanguage,
  FrLanguage,
  HeLanguage,
  Language,
  RuLanguage,
  loadTexts,
} from '../../translations/languages';
import type { Settings } from '../config/settings';
import type { RetailerSettings } from '../config/types';
import { currency, roundCurrency, withSymbol } from './currency';
import { FILTERS } from './filters';
import { image, translateImage } from './image';
import { innerUrl } from './inner-url';
import { interpolate } from './interpolate';
import { name, title } from './name';
import { useDisplay } from './display';
import { translate } from './translate';
import { creditCardName, retailerNameReplacement } from './words';

const use = (retailer?: Partial<RetailerSettings>, language: Language = EnLanguage, retailerCulture = 'en') =>
  useDisplay({
    language,
    retailerCulture,
    retailerLanguage: HeLanguage,
    retailer,
    defaultWeightUnitNames: { 2: 'kg' },
  });
const useWords = (settings: Settings, language?: Language) => use({ settings }, language);

beforeAll(() => Promise.all([HeLanguage, RuLanguage, FrLanguage, ArLanguage].map(loadTexts)));
beforeEach(() => use());

describe('translate', () => {
  it.each<[string, string, string, Language, string?]>([
    ['finds a text in any capitals', 'My LISTS', 'Mes listes', FrLanguage],
    ['keeps the capitals of a text that no table holds', 'Quite Unknown', 'Quite Unknown', FrLanguage],
    ['shows nothing for an empty entry', 'policy_end', '', EnLanguage],
    ['minds a blank at the end', 'change to ', 'Choisir\u00a0: ', FrLanguage],
    ['follows the current language first', 'cart', 'Корзина', RuLanguage, 'he'],
    ['takes English where language and retailer have none', 'only english', 'English', RuLanguage, 'he'],
    ['takes the retailer’s language before English', 'only hebrew', 'עברית', RuLanguage, 'he'],
    ['never shows an English shopper another language', 'only hebrew', 'only hebrew', EnLanguage, 'he'],
    ['isn’t led astray by names of every object', 'constructor', 'constructor', EnLanguage],
  ])('%s', (_, text, shown, language, culture) => {
    EnLanguage.translations['only english'] = 'English';
    HeLanguage.translations['only hebrew'] = 'עברית';
    use(undefined, language, culture);
    expect(translate(text)).toBe(shown);
    delete EnLanguage.translations['only english'];
    delete HeLanguage.translations['only hebrew'];
  });

  it('names tax after the country in France only', () => {
    const tax = FrLanguage.translations['tax'];
    use({ countryIso: 'FR' }, FrLanguage);
    expect(translate('Tax')).toBe('TVA');
    use({ countryIso: 'IL' }, FrLanguage);
    expect(translate('Tax')).toBe(tax);
    expect(tax).not.toBe('TVA');
  });

  it.each<[Language, Record<number, string>]>([
    [EnLanguage, { 0: 'items', 1: 'item', 2: 'items', 21: 'items' }],
    [HeLanguage, { 0: 'פריטים', 1: 'פריט', 2: 'פריטים', 20: 'פריטים' }],
    [FrLanguage, { 0: 'article', 1: 'article', 2: 'articles' }],
    [RuLanguage, { 1: 'товар', 3: 'товара', 11: 'товаров', 21: 'товар', 1.5: 'товара' }],
    [ArLanguage, { 1: 'منتج', 2: 'منتجات', 3: 'منتجات', 11: 'منتجًا', 100: 'منتج' }],
  ])('gives a text the form for its number: $name', (language, forms) => {
    use(undefined, language);
    for (const [count, form] of Object.entries(forms)) expect(translate('items', +count), count).toBe(form);
    expect(translate('Cart', 1)).toBe(translate('Cart'));
  });

  it.each<[Language, string]>([
    [EnLanguage, 'Total: Total? Total,'],
    [FrLanguage, 'Total\u00a0: Total\u00a0? Total,'],
    [ArLanguage, 'الإجمالي: الإجمالي؟ الإجمالي،'],
  ])('ends a text as the language does: $name', (language, shown) => {
    use(undefined, language);
    expect(`${translate('Total', ':')} ${translate('Total', '?')} ${translate('Total', ',')}`).toBe(shown);
  });

  it('names the cart as the retailer does, in English', () => {
    useWords({ setCartNameToBasket: 'basket' });
    expect(translate('Add to cart')).toBe('Add to basket');
    expect(translate('clear cart?')).toBe('Clear basket?');
    use();
    expect(translate('merge carts')).toBe('Merge carts');
  });
});

it.each<[number | string, number, number?, number?]>([
  [1.005, 1.01],
  [12.345, 12.35],
  [-2.345, -2.34],
  [12.341, 12.35, 2],
  [12.341, 12.34, 3],
  [4.35, 4.35, 3],
  [1.2344, 1.235, 0, 0.005],
  ['12.5', 13, 0, 1],
])('rounds %s to %s (mode %s, step %s)', (value, rounded, priceRoundModeId, currencyMinorUnit) => {
  use({ priceRoundModeId, currencyMinorUnit });
  expect(roundCurrency(value)).toBe(rounded);
});

it.each<[Parameters<typeof currency>, string, string, number?]>([
  [[5], '$', '$5.00'],
  [[5], '€', '5,00€'],
  [[-1234.5, ' '], '€', '-1234,50 €'],
  [[5, ''], 'KWD', 'KWD 5.000', 0.001],
  [[5, '', 1], '$', '$5.0'],
  [[5, '', 0], '$', '$5.00'],
  [[''], '$', '$0.00'],
  [[null], '$', ''],
  [['a lot'], '$', ''],
])('shows %j in %s as "%s"', (amount, currencySymbol, text, currencyMinorUnit) => {
  use({ currencySymbol, currencyMinorUnit });
  expect(currency(...amount)).toBe(text);
});

it('keeps the sign of a sum before it within Arabic, and within Hebrew where a blank parts them', () => {
  use({ currencySymbol: '₪' }, ArLanguage);
  expect(withSymbol('750')).toBe('\u2066₪750\u2069');
  use({ currencySymbol: '₪' }, HeLanguage);
  expect([withSymbol('750'), withSymbol('750', ' ')]).toEqual(['₪750', '\u2066₪ 750\u2069']);
});

it.each<[Parameters<typeof name>, string]>([
  [['plain'], 'plain'],
  [[null], ''],
  [[{ 1: 'חלב', 2: 'Milk' }], 'Milk'],
  [[{ en: 'Milk', he: 'חלב' }], 'Milk'],
  [[{ 1: 'חלב', 2: '', 5: 'Lait' }], 'חלב'],
  [[{ 5: { short: 'Lait' } }, 'short'], 'Lait'],
  [[{ 2: ['Milk', 'Milks'] }], 'Milk'],
  [[{}], ''],
])('picks the name from %j', (names, text) => expect(name(...names)).toBe(text));

it('puts the shop into a title', () => {
  use({ title: 'Green Basket' });
  expect([title('Cart | Old'), title('Cart'), title('')]).toEqual(['Cart | Green Basket', 'Green Basket', '']);
});

it.each([
  ['Buy {{purchaseTotal}}', 'Buy 3'],
  ['{{ deep.price | currency }}', '$2.50'],
  ["{{('my lists' | translate)}}.<br/>{{ 'B' }}", 'My lists.<br/>B'],
  ['{{missing}}{{deep.price.more}}{{purchaseTotal.constructor}}', ''],
  ['{{purchaseTotal | unknown}}{{alert(1)}}', ''],
  ['no placeholder', 'no placeholder'],
])('fills "%s"', (text, filled) => {
  use({ currencySymbol: '$' });
  EnLanguage.translations['my lists'] = 'My lists';
  expect(interpolate(text, { purchaseTotal: 3, deep: { price: 2.5 } })).toBe(filled);
});

it('answers nothing for a text without placeholders or values where that is asked for', () => {
  expect(interpolate('plain', {}, { mustHaveExpression: true })).toBeUndefined();
  expect(interpolate('{{a}} {{b}}', { a: 1 }, { allOrNothing: true })).toBeUndefined();
});

it('finds pictures in the wanted size', () => {
  expect(image('https://a/{{size}}.{{extension || "jpg"}}')).toBe('https://a/medium.');
  expect(image('a/{{size}}.png', 'large')).toBe(`${location.origin}/a/large.png`);
  expect(image('/a.png')).toBe(`${location.origin}/a.png`);
  expect(image('//cdn/a.png')).toBe('//cdn/a.png');
  expect(image('')).toMatch(/missing-image/);
  expect(translateImage('#club%translate%', { he: '-he' })).toBe('#club');
});

it.each([
  ['https://shop.example/cart?a=1', '/cart?a=1'],
  ['https://shop.example?a=1', '/?a=1'],
  ['https://shop.example', ''],
  ['#!/cart', '/cart'],
  ['/cart', '/cart'],
  ['?a=1', '/?a=1'],
  ['cart', '/'],
])('turns the link %s into one of the phone app', (link, inner) => {
  expect(innerUrl(link)).toBe(link);
  vi.stubGlobal('nativeShell', {});
  expect(innerUrl(link)).toBe(location.origin + inner);
  vi.unstubAllGlobals();
});

it.each([
  ['See Specials, specials and SPECIALS', 'See Hot deals, hot deals and SPECIALS'],
  ['City, ADDRESS LINE 1 and CVV', 'Town, Street and CVV'],
])('puts the retailer’s own words into "%s"', (text, replaced) => {
  useWords({
    specialNameReplacement: { 2: 'Hot deals' },
    specificAddressDetails: { 2: { cityDescription: 'Town', addressDescription: 'Street' } },
  });
  expect(retailerNameReplacement(text)).toBe(replaced);
});

it('puts a word that holds the replaced one in only once', () => {
  useWords({ specialNameReplacement: { 1: 'מבצעים חמים' } }, HeLanguage);
  expect(retailerNameReplacement('כל מבצעים והטבות')).toBe('כל מבצעים חמים');
});

it('puts the retailer’s word for credit cards in', () => {
  useWords({ creditCardTextReplacement: { 2: 'Bank Card' } });
  expect(creditCardName('Credit Card, credit cards')).toBe('Bank Card, bank card');
});

@Component({
  imports: [FILTERS],
  template: `
    <i>{{ 'cart' | translate }}, {{ names | name: 'short' }}, {{ 5 | currency }}</i>
    <b [innerHTML]="html | trustHtml"></b>
  `,
})
class Line {
  names = { 1: { short: 'חלב' }, 2: { short: 'Milk' } };
  html =
    '<p style="color: red" onclick="a()">A<script>a()</script><a href="javascript:a()">b</a><a href="/c" target="c">c</a>' +
    '<iframe src="https://video.example/1"></iframe></p>' +
    '<form action="https://mail.example/join" onsubmit="a()"><input name="name"><input type="Password"><button>Join</button></form>';
}

it('shows another language and currency at the next refresh, and markup without what runs', async () => {
  const line = TestBed.createComponent(Line);
  const element = line.nativeElement as HTMLElement;
  const refresh = () => line.changeDetectorRef.detectChanges();
  use({ currencySymbol: '$' });
  refresh();
  expect(element.querySelector('i')?.textContent).toBe('Cart, Milk, $5.00');
  use({ currencySymbol: '€' }, HeLanguage);
  refresh();
  expect(element.querySelector('i')?.textContent).toBe('סל, חלב, 5,00€');
  // The sanitiser is fetched when it is first needed, which takes a busy machine a while.
  await import('dompurify');
  await vi.waitFor(() => {
    refresh();
    expect(element.querySelector('b')?.innerHTML).toMatch(
      /^<p style="color: red">A<a>b<\/a><a href="\/c" target="c" rel="noopener">c<\/a><iframe src="https:\/\/video.example\/1" sandbox="[^"]+"><\/iframe><\/p><form action="https:\/\/mail.example\/join"><input name="name"><button>Join<\/button><\/form>$/,
    );
  });
});
