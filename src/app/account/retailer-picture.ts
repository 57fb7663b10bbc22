import { Component, inject, input } from '@angular/core';
import { Config } from '../frame/config/config';
import { Retailer } from '../frame/config/retailer';
import { ImagePipe } from '../frame/filters/image';

/** The retailer's logo on a background picture, for the top of the login and similar forms. */
@Component({
  selector: 'qv-retailer-picture',
  imports: [ImagePipe],
  template: `
    @if (picture(); as picture) {
      <img class="whole" alt="" [src]="picture" />
    } @else {
      @if (retailer.backgroundImage; as picture) {
        <img class="ground" alt="" [src]="picture" />
      }
      @if (config.retailerLogo; as logo) {
        <img class="logo" [src]="logo | image" [alt]="config.logoAccessibilityText" />
      }
    }
  `,
  styles: `
    :host {
      position: relative;
      display: grid;
      place-items: center;
      min-height: 104px;
      overflow: hidden;
      border-radius: var(--radius);
      background: var(--theme-soft);
      isolation: isolate;
    }

    .whole {
      width: 100%;
      max-height: 40dvh;
    }

    .logo {
      position: relative;
      max-width: min(70%, 204px);
      max-height: 88px;
      padding: var(--s2) var(--s4);
      border-radius: var(--radius);
      background: rgb(255 255 255 / 92%);
    }

    /* An open on-screen keyboard leaves no room for the picture. */
    @media (height < 500px) {
      :host {
        display: none;
      }
    }
  `,
})
export class RetailerPicture {
  /** URL of a picture that replaces the background and the logo. */
  readonly picture = input<string>();
  protected readonly config = inject(Config);
  protected readonly retailer = inject(Retailer);
}
