import { Injectable, inject } from '@angular/core';
import { Api } from '../frame/api/api';
import { MDesign } from '../frame/dialogs/m-design';
import type { UserSettings } from './types';
import { User } from './user';

/** Takes what the shopper changes in the account. */
@Injectable({ providedIn: 'root' })
export class ChangeSettings {
  private readonly api = inject(Api);
  private readonly design = inject(MDesign);
  private readonly user = inject(User);

  /** `changes` is what the request changes in the shopper's record, which is then read again. Rejects when refused. */
  async save(data: object, changes: Partial<UserSettings>): Promise<void> {
    const { settings } = this.user;
    const { id } = settings;
    await this.api.request({ method: 'PATCH', url: 'retailers/:rid/users/:uid', data });
    // The record may be somebody else's by now. If it can't be read, the next change must not undo this one.
    if (settings.id === id) Object.assign(settings, changes);
    void this.design.alert('Settings was successfully changed!');
    await this.user.refresh();
  }
}
