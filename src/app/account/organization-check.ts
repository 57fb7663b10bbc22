import { Injectable, inject } from '@angular/core';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { RETAILER_STATUSES } from '../frame/enums';
import { Events } from '../frame/events';
import { translate } from '../frame/filters/translate';
import { quietly } from '../frame/quietly';
import { ORGANIZATION_TYPES } from './enums';
import type { UserSettings } from './types';
import { fullName } from './full-name';
import { Session } from './session';
import { User } from './user';

/** Logs out shoppers who can't buy here because of their organisation. Greets shoppers who buy on credit. */
@Injectable({ providedIn: 'root' })
export class OrganizationCheck {
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly session = inject(Session);
  private readonly user = inject(User);
  private running?: Promise<void>;

  constructor() {
    inject(Events).on('login', () => void quietly(this.greetOrLogOutShopper()));
  }

  /**
   * Checks the shopper's organisation. Settles when the shopper has closed the resulting dialog, if any. Calls in the
   * meantime wait for the same check.
   */
  greetOrLogOutShopper(): Promise<void> {
    return (this.running ??= this.welcomeOrLogOut().finally(() => (this.running = undefined)));
  }

  private async welcomeOrLogOut(): Promise<void> {
    if (!this.session.getUserLoginData()) return;
    const settings = await this.user.getUserSettings();
    // The shopper's account couldn't be loaded, so nothing is known about the organisation.
    if (!settings.id) return;
    const [username, organizationName = ''] = [fullName(settings), settings.organization?.name];
    const problem = this.findProblem(settings);
    if (problem) {
      const title = `${translate('Welcome')} ${username}`;
      const content = [organizationName, ...problem].filter(Boolean);
      await this.design.alert({ title, content, buttonText: 'Logout' });
      await this.session.logout();
    } else if (this.user.isCreditCustomer) {
      const load = () => import('./credit-customer-welcome').then(m => m.CreditCustomerWelcome);
      await quietly(this.design.dialog({ load, inputs: { username, organizationName }, comesAgain: true }));
    }
  }

  private findProblem({ organization }: UserSettings): string[] | undefined {
    const askAdmin = 'Please contact your organization admin';
    if (!organization?.id) {
      if (this.config.retailer?.status !== RETAILER_STATUSES.ORGANIZATION_ONLY) return undefined;
      const isOutside = 'You user is not assigned to an organization';
      return ['Sorry, this website is for organization users only', isOutside, askAdmin];
    }
    const { branches, isActive, organizationType } = organization;
    if (isActive === false) return ['Sorry, your organization account is inactive'];
    const hasBranch = organizationType !== ORGANIZATION_TYPES.OBLIGO || !!branches?.length;
    return hasBranch ? undefined : ['Sorry, there are no branches assigned to this organization', askAdmin];
  }
}
