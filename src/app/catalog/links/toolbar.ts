import { Component, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Config } from '../../frame/config/config';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { Root } from '../../frame/root';
import { MenuLink, retailerLinks } from './retailer-links';
import { PageTitle } from '../../frame/widgets/page-title';

const TEXTS = [
  ['aboutUsText', 'About us', 'app.about'],
  ['agreementText', 'Terms & Conditions', 'app.terms-and-conditions'],
  ['privacyText', 'Privacy Policy', 'app.policies'],
  ['contactUsText', 'Contact Details', 'app.retailer.contact-details'],
] as const;

/**
 * The screen "More links", with the retailer's links and web pages that aren't in the side menu, and with texts such as
 * "About us".
 */
@Component({
  selector: 'qv-toolbar',
  imports: [PageTitle, QvIcon, TranslatePipe],
  styleUrl: '../recent-purchases/recent-purchases.scss',
  template: `
    <page-title />
    <nav class="rows card">
      @for (link of links; track $index) {
        <a [href]="link.href" [target]="link.target ?? ''" [attr.shell-target]="link.target && '_system'">
          @if (link.image) {
            <img alt="" width="24" height="24" [src]="link.image" />
          } @else {
            <qv-icon name="ms-link" />
          }
          {{ link.text | translate }}
          <qv-icon class="onward" name="ms-chevron-right" />
        </a>
      }
    </nav>
  `,
})
export class ToolbarCtrl {
  protected links: MenuLink[] = [];

  constructor() {
    inject(Root).title = 'More links';
    const config = inject(Config);
    const state = inject(StateService);
    void config.waitForInit().then(() => {
      const retailer = config.retailer!;
      const texts = TEXTS.filter(([setting]) => retailer.settings[setting]);
      this.links = [
        ...retailerLinks(retailer, state, false),
        ...texts.map(([, text, name]) => ({ text, href: state.href(name)! })),
      ];
    });
  }
}
