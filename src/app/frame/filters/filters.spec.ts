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
import { currency, roundCurrency, withCurrencySymbol } from './currency';
import { FILTERS } from './filters';
import { image, translateImage } from './image';
import { innerUrl } from './inner-url';
import { interpolate } from './interpolate';
import { name, title } from './name';
import { setDisplay } from './display';
import { plainText } from './plain-text';
import { translate } from './translate';
import { creditCardName, retailerNameReplacement } from './words';

const use = (retailer?: Partial<RetailerSettings>, language: Language = EnLanguage, retailerCulture = 'en') =>
  setDisplay({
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
    ['ignores upper and lower case', 'My LISTS', 'Mes listes', FrLanguage],
    ['returns a text without a translation unchanged', 'Quite Unknown', 'Quite Unknown', FrLanguage],
    ['returns an empty text if the translation is empty', 'policy_end', '', EnLanguage],
    ['distinguishes a text with a space at its end from one without', 'change to ', 'Choisir\u00a0: ', FrLanguage],
    ['prefers the current language to the retailer’s', 'cart', 'Корзина', RuLanguage, 'he'],
    [
      'uses English if neither the current nor the retailer’s language has the text',
      'only english',
      'English',
      RuLanguage,
      'he',
    ],
    [
      'prefers the retailer’s language to English if the current one lacks the text',
      'only hebrew',
      'עברית',
      RuLanguage,
      'he',
    ],
    ['uses no other language if the current one is English', 'only hebrew', 'only hebrew', EnLanguage, 'he'],
    [
      'returns “constructor” unchanged, although every object has a field with this name',
      'constructor',
      'constructor',
      EnLanguage,
    ],
  ])('%s', (_, text, shown, language, culture) => {
    EnLanguage.translations['only english'] = 'English';
    HeLanguage.translations['only hebrew'] = 'עברית';
    use(undefined, language, culture);
    expect(translate(text)).toBe(shown);
    delete EnLanguage.translations['only english'];
    delete HeLanguage.translations['only hebrew'];
  });

  it('calls the tax “TVA” only in French shops', () => {
    const tax = FrLanguage.translations['tax'];
    use({ countryIso: 'FR' }, FrLanguage);
    expect(translate('Tax')).toBe('TVA');
    use({ countryIso: 'IL' }, FrLanguage);
    expect(translate('Tax')).toBe(tax);
    expect(tax).not.toBe('TVA');
  });

  it.each<[string, Language, Record<number, string>]>([
    ['English', EnLanguage, { 0: 'items', 1: 'item', 2: 'items', 21: 'items' }],
    ['Hebrew', HeLanguage, { 0: 'פריטים', 1: 'פריט', 2: 'פריטים', 20: 'פריטים' }],
    ['French', FrLanguage, { 0: 'article', 1: 'article', 2: 'articles' }],
    ['Russian', RuLanguage, { 1: 'товар', 3: 'товара', 11: 'товаров', 21: 'товар', 1.5: 'товара' }],
    ['Arabic', ArLanguage, { 1: 'منتج', 2: 'منتجات', 3: 'منتجات', 11: 'منتجًا', 100: 'منتج' }],
  ])('uses the plural forms of %s', (_, language, forms) => {
    use(undefined, language);
    for (const [count, form] of Object.entries(forms)) expect(translate('items', +count), count).toBe(form);
    expect(translate('Cart', 1)).toBe(translate('Cart'));
  });

  it.each<[string, Language, string]>([
    ['English', EnLanguage, 'Total: Total? Total,'],
    ['French', FrLanguage, 'Total\u00a0: Total\u00a0? Total,'],
    ['Arabic', ArLanguage, 'الإجمالي: الإجمالي؟ الإجمالي،'],
  ])('adds a given punctuation mark to the text, in the form that %s uses', (_, language, shown) => {
    use(undefined, language);
    expect(`${translate('Total', ':')} ${translate('Total', '?')} ${translate('Total', ',')}`).toBe(shown);
  });

  it('says “basket” instead of “cart” if the retailer has set that', () => {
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
])('rounds the price %s to %s, as the retailer has set', (value, rounded, priceRoundModeId, currencyMinorUnit) => {
  use({ priceRoundModeId, currencyMinorUnit });
  expect(roundCurrency(value)).toBe(rounded);
});

it.each<[string, Parameters<typeof currency>, string, string, number?]>([
  ['dollars', [5], '$', '$5.00'],
  ['euros', [5], '€', '5,00€'],
  ['negative amount, with a space', [-1234.5, ' '], '€', '-1234,50 €'],
  ['currency with three decimals', [5, ''], 'KWD', 'KWD 5.000', 0.001],
  ['only one decimal', [5, '', 1], '$', '$5.0'],
  ['default number of decimals', [5, '', 0], '$', '$5.00'],
  ['empty text: shown as zero', [''], '$', '$0.00'],
  ['missing amount: shown as an empty text', [null], '$', ''],
  ['text instead of a number: shown as an empty text', ['a lot'], '$', ''],
])('formats a price in the retailer’s currency (%s)', (_, amount, currencySymbol, text, currencyMinorUnit) => {
  use({ currencySymbol, currencyMinorUnit });
  expect(currency(...amount)).toBe(text);
});

it('keeps the currency symbol before the amount in languages written from right to left', () => {
  use({ currencySymbol: '₪' }, ArLanguage);
  expect(withCurrencySymbol('750')).toBe('\u2066₪750\u2069');
  use({ currencySymbol: '₪' }, HeLanguage);
  expect([withCurrencySymbol('750'), withCurrencySymbol('750', ' ')]).toEqual(['₪750', '\u2066₪ 750\u2069']);
});

it.each<[string, Parameters<typeof name>, string]>([
  ['as it is if there is only one for all languages', ['plain'], 'plain'],
  ['as an empty text if it is missing', [null], ''],
  ['in the current language, found by its id', [{ 1: 'חלב', 2: 'Milk' }], 'Milk'],
  ['in the current language, found by its code', [{ en: 'Milk', he: 'חלב' }], 'Milk'],
  ['in the retailer’s language if it is empty in the current one', [{ 1: 'חלב', 2: '', 5: 'Lait' }], 'חלב'],
  ['in the only language that it has', [{ 5: { short: 'Lait' } }, 'short'], 'Lait'],
  ['in the first of several forms', [{ 2: ['Milk', 'Milks'] }], 'Milk'],
  ['as an empty text if it has no language', [{}], ''],
])('a product’s name is shown %s', (_, names, text) => expect(name(...names)).toBe(text));

it('adds the shop’s name to the title of a page', () => {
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
])('the text "%s" becomes "%s" when its placeholders are filled', (text, filled) => {
  use({ currencySymbol: '$' });
  EnLanguage.translations['my lists'] = 'My lists';
  expect(interpolate(text, { purchaseTotal: 3, deep: { price: 2.5 } })).toBe(filled);
});

it('interpolate() returns undefined if a required placeholder or value is missing', () => {
  expect(interpolate('plain', {}, { mustHaveExpression: true })).toBeUndefined();
  expect(interpolate('{{a}} {{b}}', { a: 1 }, { allOrNothing: true })).toBeUndefined();
});

it('adds the size to the URL of a picture', () => {
  expect(image('https://a/{{size}}.{{extension || "jpg"}}')).toBe('https://a/medium.jpg');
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
])('in the phone app, the link "%s" leads to "%s"', (link, inner) => {
  expect(innerUrl(link)).toBe(link);
  vi.stubGlobal('nativeShell', {});
  expect(innerUrl(link)).toBe(location.origin + inner);
  vi.unstubAllGlobals();
});

it.each([
  ['See Specials, specials and SPECIALS', 'See Hot deals, hot deals and SPECIALS'],
  ['City, ADDRESS LINE 1 and CVV', 'Town, Street and CVV'],
])('with the retailer’s own words, "%s" becomes "%s"', (text, replaced) => {
  useWords({
    specialNameReplacement: { 2: 'Hot deals' },
    specificAddressDetails: { 2: { cityDescription: 'Town', addressDescription: 'Street' } },
  });
  expect(retailerNameReplacement(text)).toBe(replaced);
});

it('replaces “specials” with the retailer’s own word only once, even if this word contains “specials”', () => {
  useWords({ specialNameReplacement: { 1: 'מבצעים חמים' } }, HeLanguage);
  expect(retailerNameReplacement('כל מבצעים והטבות')).toBe('כל מבצעים חמים');
});

it('uses the retailer’s word for credit cards', () => {
  useWords({ creditCardTextReplacement: { 2: 'Bank Card' } });
  expect(creditCardName('Credit Card, credit cards')).toBe('Bank Card, bank card');
  useWords({ creditCardTextReplacement: { 4: 'Карта банка' } }, RuLanguage);
  expect(creditCardName(translate('Credit card'))).toBe('Карта банка');
});

it('plainText() leaves out the markup', () =>
  expect(plainText('<p>Milk &amp; <b>honey</b></p><ul><li>1 < 2</li></ul>')).toBe('Milk & honey\n1 < 2\n'));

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
    '<a href="whatsapp://send?phone=1">d</a><img width="800" height="300" src="/e.png">' +
    '<iframe src="https://video.example/1"></iframe></p>' +
    '<form action="https://mail.example/join" onsubmit="a()"><input name="name"><input type="Password"><button>Join</button></form>';
}

it('templates update when the language changes, and show HTML without scripts', async () => {
  const line = TestBed.createComponent(Line);
  const element = line.nativeElement as HTMLElement;
  const refresh = () => line.changeDetectorRef.detectChanges();
  use({ currencySymbol: '$' });
  refresh();
  expect(element.querySelector('i')?.textContent).toBe('Cart, Milk, $5.00');
  use({ currencySymbol: '€' }, HeLanguage);
  refresh();
  expect(element.querySelector('i')?.textContent).toBe('סל, חלב, 5,00€');
  // The sanitiser is loaded when it is first needed, which may take some time.
  await import('dompurify');
  await vi.waitFor(() => {
    refresh();
    expect(element.querySelector('b')?.innerHTML).toMatch(
      /^<p style="color: red">A<a>b<\/a><a href="\/c" target="c" rel="noopener">c<\/a><a href="whatsapp:\/\/send\?phone=1">d<\/a><img width="800" height="300" src="\/e.png" style="height: auto;"><iframe src="https:\/\/video.example\/1" sandbox="allow-downloads [^"]+"><\/iframe><\/p><form action="https:\/\/mail.example\/join"><input name="name"><button>Join<\/button><\/form>$/,
    );
  });
});
