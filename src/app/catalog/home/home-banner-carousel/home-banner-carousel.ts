import { Component, DestroyRef, ElementRef, NgZone, afterNextRender, inject, input, viewChild } from '@angular/core';
import type { Banner } from '../../../frame/config/types';
import { translate } from '../../../frame/filters/translate';
import { HomeBanner } from './home-banner';
import { isMotionUnwanted, mayAutoAdvance } from '../../../frame/motion';

/** The retailer's banners on the home screen. They change by themselves, and the shopper can swipe through them. */
@Component({
  selector: 'qv-home-banner-carousel',
  imports: [HomeBanner],
  templateUrl: './home-banner-carousel.html',
  styleUrl: './home-banner-carousel.scss',
})
export class HomeBannerCarousel {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly zone = inject(NgZone);
  readonly banners = input.required<readonly Banner[]>();
  /** How long each banner is shown, in milliseconds. */
  readonly interval = input.required<number>();

  protected current = 0;
  private readonly strip = viewChild.required<ElementRef<HTMLElement>>('strip');
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    afterNextRender(() => {
      this.strip().nativeElement.addEventListener('scroll', () => this.updateCurrentBanner(), { passive: true });
      this.restartAutoplay();
    });
    inject(DestroyRef).onDestroy(() => clearTimeout(this.timer));
  }

  protected bannerLabel = (index: number) =>
    `${translate('Image')} ${index + 1} ${translate('of')} ${this.banners().length}`;

  protected slideToBanner(index: number): void {
    const strip = this.strip().nativeElement;
    const leftEdgeOf = (element: Element) => element.getBoundingClientRect().left;
    const left = leftEdgeOf(strip.children[index]) - leftEdgeOf(strip);
    // `scrollIntoView` would also scroll the screen back to the banners, and `scrollBy` would stop at the next banner.
    strip.scrollTo({ left: strip.scrollLeft + left, behavior: 'instant' });
    if (isMotionUnwanted()) return;
    // Lets the banners slide in from their old places. A smooth scroll would keep the page busy in every frame.
    for (const banner of strip.querySelectorAll('home-banner')) {
      banner.animate({ translate: [`${left}px`, '0px'] }, { duration: 200, easing: 'ease-out' });
    }
  }

  /**
   * Shows the next banner after the interval. The interval begins again when the shopper touches or scrolls the
   * banners.
   */
  protected restartAutoplay(): void {
    clearTimeout(this.timer);
    this.zone.runOutsideAngular(() => {
      this.timer = setTimeout(() => {
        if (mayAutoAdvance(this.element)) this.slideToBanner((this.current + 1) % this.banners().length);
        this.restartAutoplay();
      }, this.interval());
    });
  }

  private updateCurrentBanner(): void {
    const { scrollLeft, clientWidth } = this.strip().nativeElement;
    // The banners have no width if the shopper has just left the screen.
    if (!clientWidth) return;
    const index = Math.round(Math.abs(scrollLeft) / clientWidth);
    if (index !== this.current) this.zone.run(() => (this.current = index));
    this.restartAutoplay();
  }
}
