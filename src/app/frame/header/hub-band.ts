import { Component, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Config } from '../config/config';
import { TranslatePipe } from '../filters/translate';
import { hubAddress } from '../hub/hub-service';
import { QvIcon } from '../icons/icon';

/** Above the header of a shop that belongs to a hub: the way back to it. */
@Component({
  selector: 'hub-band',
  imports: [QvIcon, TranslatePipe],
  template: `
    @if (config.hubRetailer; as hub) {
      <div class="band" [style.background]="hub.siteColor">
        @if (state.is('app.home')) {
          <a class="icon-button" [href]="hubAddress(hub.domainName)" [attr.aria-label]="'Back' | translate">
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

    a {
      color: inherit;
    }

    img {
      height: 32px;
      margin: auto;
    }
  `,
})
export class HubBand {
  protected readonly hubAddress = hubAddress;
  protected readonly config = inject(Config);
  protected readonly state = inject(StateService);
}
