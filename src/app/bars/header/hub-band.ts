import { Component, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { TranslatePipe } from '../../frame/filters/translate';
import { hubUrl } from '../../frame/hub-service';
import { QvIcon } from '../../frame/icons/icon';
import { hubRetailer } from '../../frame/mobile-data';

/**
 * The band above the header of a shop that belongs to a hub, a portal for the shops of several retailers. On the home
 * screen, it has a link back to the hub.
 */
@Component({
  selector: 'hub-band',
  imports: [QvIcon, TranslatePipe],
  template: `
    @if (hub) {
      <div class="band" [style.background]="colour">
        @if (state.is('app.home')) {
          <a
            class="icon-button"
            target="_top"
            [href]="hubAddress(hub.domainName)"
            [attr.aria-label]="'Back' | translate"
            (click)="leave($event)"
          >
            <qv-icon name="qv-icons-arrow-left" />
          </a>
        }
        <img [src]="hub.hubBanner" [alt]="hub.webSiteTitle" />
      </div>
    }
  `,
  styles: `
    .band {
      display: flex;
      align-items: center;
      min-height: 44px;
    }

    /* The band can have any colour, so the link needs its own background. */
    a {
      background: var(--surface);
      color: var(--text);
      margin-inline-start: var(--s1);
      scale: 0.8;
    }

    img {
      height: 32px;
      margin: auto;
    }
  `,
})
export class HubBand {
  protected readonly hubAddress = hubUrl;
  protected readonly hub = hubRetailer();
  /** The hub's colour for CSS. The settings may lack the "#" before the six digits. */
  protected readonly colour = this.hub?.siteColor?.replace(/^(?=[\da-f]{6}$)/i, '#');
  protected readonly state = inject(StateService);

  /** In the hub's phone app, the hub has the shop's own origin. `Links` would take its URL for one of the shop's. */
  protected leave(event: Event): void {
    if (globalThis.qvHostMobileAppId) event.stopPropagation();
  }
}
