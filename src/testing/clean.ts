import { useSettings } from '../app/frame/filters/settings';
import { EnLanguage, loadTexts } from '../app/translations/languages';

// Test files share their modules: none may see what another has set.
useSettings({ language: EnLanguage, retailerCulture: 'en' });

beforeAll(() => loadTexts(EnLanguage));

// Nor what an earlier test left on the device.
beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
});
