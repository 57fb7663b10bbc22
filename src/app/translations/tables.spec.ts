import { EnLanguage, languages, loadTexts } from './languages';

const slots = (text: string) => (text.match(/\{\{.*?\}\}|\{[^{}]*\}|XXX-XXXXXX|<[^<>]+>/gi) ?? []).sort();

/**
 * Texts that may lack a placeholder or a tag in some languages, because they write the number as a word, don't name the
 * club, or have no line break.
 */
const FREE = [
  'add_unit_cart_coupon',
  'buy_unit_total',
  'paying with different payment method will discard {clubname} club discounts',
  'scheduled_pickup_delivery',
];

beforeAll(() => Promise.all(languages.map(loadTexts)));

it.each(languages)(
  'the translations into $name have the same placeholders and HTML tags as the English texts',
  language => {
    expect(Object.keys(language.translations).length).toBeGreaterThan(400);
    for (const [key, text] of Object.entries(language.translations)) {
      expect(key).toBe(key.toLowerCase());
      // The translation of this key is itself a placeholder, which retailers use in their own texts.
      if (language === EnLanguage || key === 'searchtext_storename_placeholder' || FREE.includes(key)) continue;
      // Only the English texts contain the placeholder {cart}.
      const english = slots(EnLanguage.translations[key] ?? key).filter(slot => !/^\{cart\}$/i.test(slot));
      expect(slots(text.toLowerCase()), key).toEqual(english.map(slot => slot.toLowerCase()).sort());
    }
  },
);

it('every language translates the same texts', () => {
  const [, first, ...others] = languages;
  const texts = Object.keys(first.translations).sort();
  for (const { translations } of others) expect(Object.keys(translations).sort()).toEqual(texts);
  expect(Object.keys(EnLanguage.translations).filter(key => !(key in first.translations))).toEqual([]);
});

it('placeholders have the same spelling and letter case in all languages', () => {
  const [, first, ...others] = languages;
  for (const [key, text] of Object.entries(first.translations)) {
    if (key === 'searchtext_storename_placeholder' || FREE.includes(key)) continue;
    for (const { translations } of others) expect(slots(translations[key] ?? text), key).toEqual(slots(text));
  }
});

it('the translations contain only plural forms that exist in their language', () => {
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
