import { TestBed } from '@angular/core/testing';
import { UIRouter } from '@uirouter/angular';
import { Retailer } from '../config/retailer';
import { NativeShellService } from '../shell/native-shell-service';
import { Links } from './links';

it.each([
  ['https://shop.example/specials?a=1', '/specials', undefined],
  ['https://shop.example/a-page-outside-the-app', undefined, 'https://shop.example/a-page-outside-the-app'],
  ['https://other.example/specials', undefined, 'https://other.example/specials'],
  ['//other.example/specials', undefined, '//other.example/specials'],
])('in the phone app, links to screens of the shop open there, and others outside (%s)', (href, screen, outside) => {
  const go = vi.fn();
  const match = ({ path }: { path: string }) => ({
    rule: { type: ['/', '/specials'].includes(path) ? 'STATE' : 'OTHER', state: path },
  });
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  TestBed.configureTestingModule({
    providers: [
      { provide: UIRouter, useValue: { urlService: { match }, stateService: { go } } },
      { provide: NativeShellService, useValue: { shell: { platform: 'android' } } },
      { provide: Retailer, useValue: { isBackEndUrl: (url: string) => url.startsWith('https://shop.example/') } },
    ],
  });
  const event = new Event('click', { cancelable: true });
  TestBed.inject(Links).openLinkInApp(event, href);
  expect([event.defaultPrevented, go.mock.calls[0]?.[0], open.mock.calls[0]?.[0]]).toEqual([true, screen, outside]);
  open.mockRestore();
});

it('a site that a banner opens in a new window can’t navigate the shop’s page', () => {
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
