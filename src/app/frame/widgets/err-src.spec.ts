/*
 * Checks that an image, once replaced by `missing.png`, returns to `rice.png` after the `online`
 * event, with a stubbed `Image` standing for the network.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { ErrSrc } from './err-src';

@Component({
  imports: [ErrSrc],
  template: `
    <img alt="" src="rice.png" errSrc="missing.png" />
  `,
})
class Shelf {}

it('a picture that a lost network has cost comes when that is back, however late', () => {
  let isThere = false;
  class Answered {
    onload?: () => void;
    /**
     * The directive sets `onload` before `src`, so this setter can answer at once.
     */
    set src(_: string) {
      if (isThere) this.onload?.();
    }
  }
  vi.stubGlobal('Image', Answered);
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  vi.useFakeTimers();
  const image = TestBed.createComponent(Shelf).nativeElement.querySelector('img') as HTMLImageElement;
  image.dispatchEvent(new Event('error'));
  // Offline, the directive starts no timer, so even 120 seconds change nothing.
  vi.advanceTimersByTime(120_000);
  expect(image.getAttribute('src')).toBe('missing.png');
  isThere = true;
  dispatchEvent(new Event('online'));
  expect(image.getAttribute('src')).toBe('rice.png');
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});
