import { Component, inject, input } from '@angular/core';
import { innerUrl } from '../../../frame/filters/inner-url';
import { name } from '../../../frame/filters/name';
import { Links } from '../../../frame/routing/links';
import type { HomePageComponent } from '../home-component';

/** The greatest number of shortcuts that fit side by side. A row with more of them scrolls. */
const MIN_SHORT_CUTS_DISPLAY = 4;

/** The home screen's rows of shortcuts: with `qvShowTop` those above the banners, otherwise the others. */
@Component({
  selector: 'qv-mobile-carousel',
  templateUrl: './mobile-carousel.html',
  styleUrl: './mobile-carousel.scss',
})
export class QvMobileCarousel {
  readonly qvModel = input.required<{ data: HomePageComponent }[]>();
  readonly qvShowTop = input(false);
  protected readonly links = inject(Links);
  protected readonly most = MIN_SHORT_CUTS_DISPLAY;
  protected readonly name = name;
  protected readonly innerUrl = innerUrl;

  protected get visibleCarousels(): HomePageComponent[] {
    return this.qvModel()
      .map(({ data }) => data)
      .filter(({ isPlaceOnTop }) => !!isPlaceOnTop === this.qvShowTop());
  }
}
