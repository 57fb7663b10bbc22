import { Component, inject, input, output } from '@angular/core';
import { FILTERS } from '../../frame/filters/filters';
import { Links } from '../../frame/routing/links';
import type { HotSpot } from '../types';

/** A picture with links in its `areas`. If there are no areas, the whole picture is a button. */
@Component({
  selector: 'banner-map',
  imports: [FILTERS],
  template: `
    @if (areas().length) {
      <img alt="" [src]="picture() | image" />
      @for (area of areas(); track $index) {
        @if (area.url) {
          <a
            [href]="area.url | innerUrl"
            [attr.aria-label]="label()"
            [style.inset-block-start.%]="(100 * area.y) / area.originalHeight"
            [style.left.%]="(100 * area.x) / area.originalWidth"
            [style.width.%]="(100 * area.width) / area.originalWidth"
            [style.height.%]="(100 * area.height) / area.originalHeight"
            (click)="$event.preventDefault(); links.goToBannerHref(area.url)"
          ></a>
        }
      }
    } @else {
      <button type="button" [attr.aria-label]="label()" (click)="tapped.emit()">
        <img alt="" [src]="picture() | image" />
      </button>
    }
  `,
  styles: `
    :host {
      display: block;
      position: relative;
    }

    a {
      position: absolute;
    }

    img,
    button {
      width: 100%;
    }
  `,
})
export class BannerMap {
  protected readonly links = inject(Links);
  readonly picture = input.required<string>();
  readonly areas = input<HotSpot[]>([]);
  readonly label = input.required<string>();
  readonly tapped = output();
}
