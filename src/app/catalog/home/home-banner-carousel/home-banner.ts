import { NgTemplateOutlet } from '@angular/common';
import { Component, inject, input } from '@angular/core';
import { Promotions } from '../../../analytics/promotions';
import type { Banner } from '../../../frame/config/types';
import { Links } from '../../../frame/routing/links';

@Component({
  selector: 'home-banner',
  imports: [NgTemplateOutlet],
  template: `
    @if (isWhole) {
      <img class="ground" alt="" [src]="banner().url" />
    }
    @if (banner().href; as href) {
      <button type="button" (click)="openAndTrackBanner(href)">
        <ng-container [ngTemplateOutlet]="picture" />
      </button>
    } @else {
      <ng-container [ngTemplateOutlet]="picture" />
    }
    <ng-template #picture>
      <img
        loading="lazy"
        [class.whole]="isWhole"
        [src]="banner().url"
        [alt]="banner().alt ?? ''"
        (load)="showWholeIfCropped($event)"
      />
    </ng-template>
  `,
  styles: `
    /* The picture fills this element, but doesn't affect its size. */
    :host {
      display: block;
      position: relative;
      contain: size;
      height: 100%;
      min-height: var(--height);
      overflow: hidden;
      border-radius: var(--radius);
      isolation: isolate;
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

    .whole {
      object-fit: contain;
    }

    .ground {
      filter: blur(32px);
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
  protected isWhole = false;

  /**
   * Shows a banner as a whole, on a blurred copy of itself, if cropping would cut off the ends of its text, or more than
   * a quarter of its height.
   */
  protected showWholeIfCropped({ target }: Event): void {
    const { naturalWidth, naturalHeight, clientWidth, clientHeight } = target as HTMLImageElement;
    const shape = naturalWidth / naturalHeight / (clientWidth / clientHeight);
    this.isWhole = shape > 1.2 || shape < 0.75;
  }

  protected openAndTrackBanner(href: string): void {
    this.links.goToBannerHref(href);
    this.promotions.firePromotionEvent(this.banner(), 'home page banner');
  }
}
