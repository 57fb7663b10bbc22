import { Component, inject, input } from '@angular/core';
import { RetailerTextPipe } from '../../../frame/filters/retailer-text';
import { TranslatePipe } from '../../../frame/filters/translate';
import { Links } from '../../../frame/routing/links';
import { LOYALTY_PAGE_METHODS } from '../../enums';
import type { PageComponent } from '../../types';
import { PremiumPage } from '../premium-page';

/** Shows which other shops and services accept the club's points, and a button for the member's payment code. */
@Component({
  selector: 'external-services-list',
  imports: [RetailerTextPipe, TranslatePipe],
  templateUrl: './external-services-list.html',
  styleUrls: ['../block.scss', './external-services-list.scss'],
})
export class ExternalServicesList {
  protected readonly links = inject(Links);
  protected readonly page = inject(PremiumPage);
  readonly component = input.required<PageComponent>();

  protected get content() {
    return this.component().content ?? {};
  }

  protected get isMember(): boolean {
    return this.page.userType !== LOYALTY_PAGE_METHODS.NON_LOYALTY_MEMBER;
  }
}
