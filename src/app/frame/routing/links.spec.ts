import { TestBed } from '@angular/core/testing';
import { UIRouter } from '@uirouter/angular';
import { Retailer } from '../config/retailer';
import { NativeShellService } from '../shell/native-shell-service';
import { Links } from './links';

it.each([
  ['a screen of the shop opens this screen', 'https://shop.example/specials?a=1', '/specials'],
  ['the path of a screen opens this screen, even if it contains a dot', '/specials?a=1.5', '/specials'],
  [
    'a screen of the shop opens this screen, even if the back end has another domain',
    'https://www.grocer.example/specials',
    '/specials',
  ],
  ['another page of the shop’s site opens outside the app', 'https://shop.example/a-page-outside-the-app', undefined],
  ['another site opens outside the app', 'https://other.example/specials', undefined],
  ['another site opens outside the app, even without “https:”', '//other.example/specials', undefined],
])('in the phone app, a link to %s', (_, href, screen) => {
  const go = vi.fn();
  const match = ({ path }: { path: string }) => ({
    rule: { type: ['/', '/specials'].includes(path) ? 'STATE' : 'OTHER', state: path },
  });
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  TestBed.configureTestingModule({
    providers: [
      { provide: UIRouter, useValue: { urlService: { match }, stateService: { go } } },
      { provide: NativeShellService, useValue: { shell: { platform: 'android' } } },
      {
        provide: Retailer,
        useValue: {
          isBackEndUrl: (url: string) => url.startsWith('https://shop.example/'),
          latestSettings: { domain: 'grocer.example' },
        },
      },
    ],
  });
  const event = new Event('click', { cancelable: true });
  TestBed.inject(Links).openLinkInApp(event, href);
  const outside = screen ? undefined : href;
  expect([event.defaultPrevented, go.mock.calls[0]?.[0], open.mock.calls[0]?.[0]]).toEqual([true, screen, outside]);
  open.mockRestore();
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
  open.mockRestore();
});
