import { setDisplay } from '../app/frame/filters/display';
import { EnLanguage, loadTexts } from '../app/translations/languages';

// The default language and format of texts and prices. Tests can set others.
setDisplay({ language: EnLanguage, retailerCulture: 'en' });

// The DOM of the unit tests has no animations and can't scroll.
Object.assign(globalThis, { matchMedia: () => ({ matches: true }) });
Element.prototype.animate = () => ({ finished: Promise.resolve() }) as never;
Element.prototype.scrollIntoView = Element.prototype.scrollBy = () => undefined;

// Waits longer than Vitest does by default, because the machine may be busy.
const { waitFor } = vi;
vi.waitFor = (check, options = 10_000) => waitFor(check, options);

beforeAll(() => loadTexts(EnLanguage));

// Stops the timers that the tests of a file leave behind, and lets no more begin. Otherwise, one could fire when the DOM
// is already gone, and the whole run would fail.
const timers: ReturnType<typeof setTimeout>[] = [];
const start = globalThis.setTimeout;
let ended = false;
globalThis.setTimeout = Object.assign((...args: Parameters<typeof start>) => {
  const timer = start(...args);
  if (ended) clearTimeout(timer);
  else timers.push(timer);
  return timer;
}, start);
afterAll(() => {
  ended = true;
  timers.forEach(clearTimeout);
});

// Removes everything that an earlier test has stored.
beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
});
