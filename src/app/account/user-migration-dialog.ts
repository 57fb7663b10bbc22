import { Injectable, inject } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';
import { openUnbuilt } from '../frame/unbuilt/unbuilt';

/** Offers to take over an account of the retailer's former shop. */
@Injectable({ providedIn: 'root' })
export class UserMigrationDialog {
  private readonly design = inject(MDesign);

  show(email?: string): Promise<unknown> {
    return openUnbuilt(this.design, 'Account migration', email);
  }
}
