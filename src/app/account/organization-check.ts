import { Injectable, inject } from '@angular/core';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { RETAILER_STATUSES } from '../frame/enums';
import { Events } from '../frame/events';
import { ORGANIZATION_TYPES } from './enums';
import type { UserSettings } from './types';
import { fullName } from './full-name';
import { Session } from './session';
import { User } from './user';

/** Logs out shoppers whose organisation can't buy here, and greets those who buy on credit. */
@Injectable({ providedIn: 'root' })
export class OrganizationCheck {
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly session = inject(Session);
  private readonly user = inject(User);
  private running?: Promise<void>;

  constructor() {
    inject(Events).on('login', () => void this.check().catch(() => undefined));
  }

  /** Settles when the shopper has read what there is to say, which is said once to all who ask meanwhile. */
  check(): Promise<void> {
    return (this.running ??= this.tell().finally(() => (this.running = undefined)));
  }

  private async tell(): Promise<void> {
    if (!this.session.getUserLoginData()) return;
    const settings = await this.user.getUserSettings();
    // Of a shopper whose record couldn't be read nothing is known.
    if (!settings.id) return;
    const inputs = { username: fullName(settings), organizationName: settings.organization?.name };
    const messageType = this.problem(settings);
    if (messageType) {
      const load = () => import('./organization-inactive').then(m => m.OrganizationInactive);
      await this.design.dialog({ load, inputs: { ...inputs, messageType } }).catch(() => undefined);
      await this.session.logout();
    } else if (this.user.isCreditCustomer) {
      const load = () => import('./credit-customer-welcome').then(m => m.CreditCustomerWelcome);
      await this.design.dialog({ load, inputs }).catch(() => undefined);
    }
  }

  /** One of the messages of `OrganizationInactive`. */
  private problem({ organization }: UserSettings): 1 | 2 | 3 | undefined {
    if (!organization?.id) {
      return this.config.retailer?.status === RETAILER_STATUSES.ORGANIZATION_ONLY ? 3 : undefined;
    }
    if (organization.isActive === false) return 1;
    const { organizationType, branches } = organization;
    return organizationType === ORGANIZATION_TYPES.OBLIGO && !branches?.length ? 2 : undefined;
  }
}
