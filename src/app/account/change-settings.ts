import { Injectable, inject } from '@angular/core';
import { Api } from '../frame/api/api';
import { MDesign } from '../frame/dialogs/m-design';
import type { UserSettings } from './types';
import { User } from './user';

/** Saves what the shopper changes on the account screen. */
@Injectable({ providedIn: 'root' })
export class ChangeSettings {
  private readonly api = inject(Api);
  private readonly design = inject(MDesign);
  private readonly user = inject(User);

  /**
   * Sends `data` to the back end, then reloads the shopper's account. `changes` are the fields of the account that this
   * request changes. `id` is the shopper who has tapped "Save". Rejects if the request fails, or if that shopper is no
   * longer logged in. Otherwise, the next shopper's account would be changed.
   */
  async saveReloadAndAlert(id: number | undefined, data: object, changes: Partial<UserSettings>): Promise<void> {
    const { settings } = this.user;
    if (settings.id !== id) throw undefined;
    await this.api.request({ method: 'PATCH', url: 'retailers/:rid/users/:uid', data });
    // Applies the changes now, because the account may fail to reload, and the next save would then send the old
    // values. Skips this if the shopper is no longer logged in.
    if (settings.id === id) Object.assign(settings, changes);
    void this.design.alert('Settings was successfully changed!');
    await this.user.refresh();
  }
}
