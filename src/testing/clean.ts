import { useDisplay } from '../app/frame/filters/display';
import { EnLanguage, loadTexts } from '../app/translations/languages';

// How texts and prices look, unless a test says otherwise.
useDisplay({ language: EnLanguage, retailerCulture: 'en' });

// Unit tests have no screen on which anything could move.
Object.assign(globalThis, { matchMedia: () => ({ matches: true }) });
Element.prototype.animate = () => ({ finished: Promise.resolve() }) as never;
Element.prototype.scrollIntoView = Element.prototype.scrollBy = () => undefined;

// Machines that run the tests may be busy.
const { waitFor } = vi;
vi.waitFor = (check, options = 10_000) => waitFor(check, options);

beforeAll(() => loadTexts(EnLanguage));

// No test sees what an earlier one left on the device.
beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
});
