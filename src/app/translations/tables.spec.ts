import { EnLanguage, languages, loadTexts } from './languages';

const slots = (text: string) => (text.match(/\{\{.*?\}\}|\{[^{}]*\}|XXX-XXXXXX|<[^<>]+>/gi) ?? []).sort();

/** Texts that say a number in words, name no club or break their line on their own. */
const FREE = [
  'add_unit_cart_coupon',
  'buy_unit_total',
  'paying with different payment method will discard {clubname} club discounts',
  'scheduled_pickup_delivery',
];

beforeAll(() => Promise.all(languages.map(loadTexts)));

it.each(languages)(
  'every text in $name can be found and keeps the slots and the markup of the English one',
  language => {
    expect(Object.keys(language.translations).length).toBeGreaterThan(400);
    for (const [key, text] of Object.entries(language.translations)) {
      expect(key).toBe(key.toLowerCase());
      // The words of this one are looked for in the retailer's own text, not filled.
      if (language === EnLanguage || key === 'searchtext_storename_placeholder' || FREE.includes(key)) continue;
      // The cart has the retailer's name in English only.
      const english = slots(EnLanguage.translations[key] ?? key).filter(slot => !/^\{cart\}$/i.test(slot));
      expect(slots(text.toLowerCase()), key).toEqual(english.map(slot => slot.toLowerCase()).sort());
    }
  },
);

it('no language lacks a text that another one has', () => {
  const [, first, ...others] = languages;
  const texts = Object.keys(first.translations).sort();
  for (const { translations } of others) expect(Object.keys(translations).sort()).toEqual(texts);
  expect(Object.keys(EnLanguage.translations).filter(key => !(key in first.translations))).toEqual([]);
});

it('every language writes a slot in the same letters', () => {
  const [, first, ...others] = languages;
  for (const [key, text] of Object.entries(first.translations)) {
    if (key === 'searchtext_storename_placeholder' || FREE.includes(key)) continue;
    for (const { translations } of others) expect(slots(translations[key] ?? text), key).toEqual(slots(text));
  }
});

it('the forms for numbers keep the slots of their text, and are those that their language has', () => {
  for (const { culture, plurals = {}, translations } of languages) {
    const { pluralCategories } = new Intl.PluralRules(culture).resolvedOptions();
    for (const [key, forms] of Object.entries(plurals)) {
      if (culture !== 'en') expect(translations).toHaveProperty([key]);
      for (const [kind, form] of Object.entries(forms)) {
        expect(pluralCategories, key).toContain(kind);
        expect(slots(form), key).toEqual(slots(translations[key] ?? form));
      }
    }
  }
});
