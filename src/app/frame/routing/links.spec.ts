import { TestBed } from '@angular/core/testing';
import { UIRouter } from '@uirouter/angular';
import { Retailer } from '../config/retailer';
import { MDesign } from '../dialogs/m-design';
import { NativeShellService } from '../shell/native-shell-service';
import { Links } from './links';

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

function setUpPhoneApp() {
  const shell = { platform: 'android', inAppBrowser: {} };
  vi.stubGlobal('nativeShell', shell);
  vi.stubGlobal('qv', { ...globalThis.qv, documentViewer: 'https://viewer.example' });
  const [go, makeWay] = [vi.fn(), vi.fn()];
  const match = ({ path }: { path: string }) => ({
    rule: { type: ['/', '/specials'].includes(path) ? 'STATE' : 'OTHER', state: path },
  });
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  TestBed.configureTestingModule({
    providers: [
      { provide: UIRouter, useValue: { globals: { params: {} }, urlService: { match }, stateService: { go } } },
      { provide: NativeShellService, useValue: { shell } },
      { provide: MDesign, useValue: { makeWay } },
      {
        provide: Retailer,
        useValue: {
          isBackEndUrl: (url: string) => url.startsWith('https://shop.example/'),
          latestSettings: { domain: 'grocer.example' },
        },
      },
    ],
  });
  return { go, makeWay, open };
}

it.each([
  ['a screen of the shop opens this screen', 'https://shop.example/specials?a=1', '/specials'],
  ['the path of a screen opens this screen, even if it contains a dot', '/specials?a=1.5', '/specials'],
  [
    'a screen of the shop opens this screen, even if the back end has another domain',
    'https://www.grocer.example/specials',
    '/specials',
  ],
  ['the web shop in another language opens the screen', 'https://www.grocer.example/he/specials', '/specials'],
  [
    'an older URL of the web shop in another language opens the screen',
    'https://www.grocer.example/he/#!/specials',
    '/specials',
  ],
  ['another page of the shop’s site opens outside the app', 'https://shop.example/a-page-outside-the-app', undefined],
  ['another site opens outside the app', 'https://other.example/specials', undefined],
  ['another site opens outside the app, even without “https:”', '//other.example/specials', undefined],
])('in the phone app, a link to %s', (_, href, screen) => {
  const { go, open } = setUpPhoneApp();
  const event = new Event('click', { cancelable: true });
  TestBed.inject(Links).openLinkInApp(event, href);
  const outside = screen ? undefined : new URL(href, 'https://shop.example/').href;
  expect([event.defaultPrevented, go.mock.calls[0]?.[0], open.mock.calls[0]?.[0]]).toEqual([true, screen, outside]);
});

it('in the phone app, no link in a text replaces the app by another page, and the screens of the shop close the text', () => {
  const { go, makeWay, open } = setUpPhoneApp();
  TestBed.inject(Links).followClicks();
  const isFollowedByPhone = (link: string) => {
    document.body.innerHTML = `<qv-dialog-container><a ${link}></a></qv-dialog-container>`;
    return document.querySelector('a')!.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }));
  };
  const screens = ['https://www.grocer.example/specials', '#!/specials', '/no-screen', 'no-screen'];
  const sites = [
    'href="https://a.example/"',
    'href="Https://b.example/" target="_top"',
    'href="//c.example/" download',
    'href="prices.txt"',
  ];
  const all = [...screens.map(url => `href="${url}"`), ...sites];
  expect(all.some(isFollowedByPhone)).toBe(false);
  expect(isFollowedByPhone('href="tel:100"')).toBe(true);
  expect(go.mock.calls.map(([screen]) => screen)).toEqual(['/specials', '/specials', '/', '/']);
  expect(makeWay).toHaveBeenCalledTimes(screens.length);
  const outside = [
    'https://a.example/',
    'https://b.example/',
    'https://c.example/',
    'https://grocer.example/prices.txt',
  ];
  expect(open.mock.calls).toEqual(outside.map(url => [url, '_system']));
});

it.each([
  ['a phone number lets the phone call it', 'tel:100', { opens: ['tel:100', '_system'] }],
  [
    'a link to a messenger opens that app',
    'whatsapp://send?phone=1',
    { opens: ['whatsapp://send?phone=1', '_system'] },
  ],
  ['a URL of the web shop opens this screen', 'https://www.grocer.example/specials', { screen: '/specials' }],
  ['a relative URL opens this screen', 'specials?a=1', { screen: '/specials' }],
  [
    'the path of a file opens the file on the web shop’s server',
    '/files/prices.txt?v=1.5',
    { opens: ['https://grocer.example/files/prices.txt?v=1.5', '_blank'] },
  ],
  [
    'the path of a PDF file opens the file in the online viewer',
    '/terms.pdf',
    {
      opens: ['https://viewer.example/gview?embedded=true&url=https%3A%2F%2Fgrocer.example%2Fterms.pdf', '_system'],
    },
  ],
  [
    'a link to the online viewer opens the viewer only once',
    'https://viewer.example/gview?url=terms.pdf',
    { opens: ['https://viewer.example/gview?url=terms.pdf', '_blank'] },
  ],
  [
    'the path of another page opens that page, even if its “#” looks like a screen',
    '/leaflet/index.html#/specials',
    { opens: ['https://grocer.example/leaflet/index.html#/specials', '_blank'] },
  ],
])('in the phone app, a banner with %s', (_, href, { opens, screen }: { opens?: string[]; screen?: string }) => {
  const { go, open } = setUpPhoneApp();
  TestBed.inject(Links).goToBannerHref(href);
  expect([go.mock.calls[0]?.[0], open.mock.calls[0]]).toEqual([screen, opens]);
});

it('a banner with the target “_current” leaves the link to the browser', () => {
  const { open } = setUpPhoneApp();
  TestBed.inject(Links).goToBannerHref('https://maker.example/', '_current');
  expect(open).not.toHaveBeenCalled();
});

it('a site that a banner opens in a new window has no access to the shop’s page', () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  TestBed.configureTestingModule({
    providers: [
      { provide: UIRouter, useValue: {} },
      { provide: NativeShellService, useValue: {} },
      { provide: Retailer, useValue: {} },
    ],
  });
  TestBed.inject(Links).goToBannerHref('https://maker.example/');
  expect(open).toHaveBeenCalledExactlyOnceWith('https://maker.example/', '_blank', 'noopener');
});

it.each([
  ['its id', '<a href="#returns"></a>', '<h2 id="returns"></h2>'],
  ['its encoded id', '<a href="#%D7%94"></a>', '<h2 id="ה"></h2>'],
  ['a name, as in older texts', '<a href="#_Toc1"></a>', '<a name="_Toc1"></a>'],
  ['its id, if the link is an area of a picture', '<area href="#returns">', '<h2 id="returns"></h2>'],
])('a link leads to a place in the same text by %s', (_, link, place) => {
  const scroll = vi.fn();
  Element.prototype.scrollIntoView = scroll;
  TestBed.configureTestingModule({
    providers: [
      { provide: UIRouter, useValue: {} },
      { provide: NativeShellService, useValue: {} },
      { provide: Retailer, useValue: {} },
    ],
  });
  TestBed.inject(Links).followClicks();
  document.body.innerHTML = link + place;
  (document.body.firstElementChild as HTMLElement).click();
  expect(scroll.mock.contexts[0]).toBe(document.body.lastElementChild);
});

it('a link leads to a place in the same text even if it also contains the URL of the screen', async () => {
  const scroll = vi.fn();
  Element.prototype.scrollIntoView = scroll;
  setUpPhoneApp();
  document.body.innerHTML = '<h2 id="returns"></h2>';
  TestBed.inject(Links).go('/specials#returns');
  await vi.waitFor(() => expect(scroll.mock.contexts).toEqual([document.body.firstElementChild]));
});
