import type { RetailerSettings } from '../../frame/config/types';
import { setDisplay } from '../../frame/filters/display';
import { name } from '../../frame/filters/name';
import { EnLanguage, HeLanguage, loadTexts } from '../../translations/languages';
import { createSuggestionsStrip } from './suggestions';

it('the strip of suggestions follows a change of the language, unless the retailer has named it', async () => {
  await loadTexts(HeLanguage);
  const [strip, own] = [{}, { homePageSuggestionsDisplayName: 'For you' }].map(settings =>
    createSuggestionsStrip(settings as RetailerSettings, '/specials'),
  );
  const texts = () => [name(strip.names, 'title'), name(strip.items![0].names, 'name'), name(own.names, 'title')];
  expect(texts()).toEqual(["Today's Special Deals", 'Go to specials', 'For you']);
  setDisplay({ language: HeLanguage, retailerCulture: 'en' });
  expect(texts()).toEqual(['מבצעים מובילים', 'לכל המבצעים', 'For you']);
  setDisplay({ language: EnLanguage, retailerCulture: 'en' });
});
