import { Component, inject, input } from '@angular/core';
import { Promotions } from '../../../analytics/promotions';
import type { Banner } from '../../../frame/config/types';
import { Links } from '../../../frame/routing/links';

@Component({
  selector: 'home-banner',
  template: `
    @if (banner().href; as href) {
      <button type="button" (click)="openAndTrackBanner(href)">
        <img loading="lazy" [src]="banner().url" [alt]="banner().alt ?? ''" />
      </button>
    } @else {
      <img loading="lazy" [src]="banner().url" [alt]="banner().alt ?? ''" />
    }
  `,
  styles: `
    /* The picture fills this element, but doesn't affect its size. */
    :host {
      display: block;
      contain: size;
      height: 100%;
      min-height: var(--height);
      overflow: hidden;
      border-radius: var(--radius);
    }

    button,
    img {
      width: 100%;
      height: 100%;
      border-radius: inherit;
    }

    img {
      object-fit: cover;
    }

    /*
     * The focus ring is inside, because the edges would cut it off. It has two colours, so that one is visible on any
     * picture.
     */
    button:focus-visible {
      outline-offset: -2px;

      > img {
        outline: 2px solid var(--surface);
        outline-offset: -4px;
      }
    }
  `,
})
export class HomeBanner {
  private readonly links = inject(Links);
  private readonly promotions = inject(Promotions);
  readonly banner = input.required<Banner>();

  protected openAndTrackBanner(href: string): void {
    this.links.goToBannerHref(href);
    this.promotions.firePromotionEvent(this.banner(), 'home page banner');
  }
}
