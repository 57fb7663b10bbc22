import { Component, inject, input } from '@angular/core';
import { Promotions } from '../../../analytics/promotions';
import type { Banner } from '../../../frame/config/types';
import { Links } from '../../../frame/routing/links';

/** One of the retailer's banners on the home screen. */
@Component({
  selector: 'qv-home-banner-carousel',
  template: `
    @if (banner().href; as href) {
      <button type="button" (click)="follow(href)">
        <img loading="lazy" [src]="banner().url" [alt]="banner().alt ?? ''" />
      </button>
    } @else {
      <img loading="lazy" [src]="banner().url" [alt]="banner().alt ?? ''" />
    }
  `,
  styles: 'button { display: block; width: 100%; height: 100%; } img { width: 100%; height: 100%; object-fit: cover; }',
})
export class HomeBannerCarousel {
  private readonly links = inject(Links);
  private readonly promotions = inject(Promotions);
  readonly banner = input.required<Banner>();

  protected follow(href: string): void {
    this.links.goToBannerHref(href);
    this.promotions.firePromotionEvent(this.banner(), 'home page banner');
  }
}
