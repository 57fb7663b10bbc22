import { EnLanguage, languages, loadTexts } from './languages';

const slots = (text: string) => text.toLowerCase().match(/\{\{.*?\}\}|\{[^{}]*\}/g) ?? [];

it.each(languages)('every text in $name can be found and leaves no placeholder unfilled', async language => {
  await loadTexts(language);
  expect(Object.keys(language.translations).length).toBeGreaterThan(400);
  for (const [key, text] of Object.entries(language.translations)) {
    expect(key).toBe(key.toLowerCase());
    // The words of this one are looked for in the retailer's own text, not filled.
    if (key === 'searchtext_storename_placeholder') continue;
    const known = [...slots(key), ...slots(EnLanguage.translations[key] ?? ''), '{cart}'];
    expect(
      slots(text).filter(slot => !known.includes(slot)),
      key,
    ).toEqual([]);
  }
});
