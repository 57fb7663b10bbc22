import { useDisplay } from '../app/frame/filters/display';
import { EnLanguage, loadTexts } from '../app/translations/languages';

// Test files share their modules: none may see what another has set.
useDisplay({ language: EnLanguage, retailerCulture: 'en' });

// Unit tests have no screen on which anything could move.
Object.assign(globalThis, { matchMedia: () => ({ matches: true }) });
Element.prototype.animate = () => ({ finished: Promise.resolve() }) as never;
Element.prototype.scrollIntoView = Element.prototype.scrollBy = () => undefined;

// Machines that run the tests may be busy.
const { waitFor } = vi;
vi.waitFor = (check, options = 10_000) => waitFor(check, options);

beforeAll(() => loadTexts(EnLanguage));

// Nor what an earlier test left on the device.
beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
});
