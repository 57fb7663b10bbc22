import { Component, DestroyRef, inject, input } from '@angular/core';
import { User } from '../../account/user';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { PartnerPage } from '../../frame/widgets/partner-page';
import type { LoyaltyFrameData } from '../loyalty-iframe-dialog';

/** A dialog with the page on which the club's provider registers members. It closes when the shopper is a member. */
@Component({
  selector: 'loyalty-iframe',
  imports: [PartnerPage],
  template: `
    <partner-page
      frameId="loyalty_iframe"
      heading="Loyalty club"
      [url]="url()"
      [data]="data()"
      (said)="closeIfRegistered($any($event))"
    />
  `,
})
export class LoyaltyIFrameCtrl {
  private readonly dialog = inject(OpenDialog);
  private readonly destroyRef = inject(DestroyRef);
  private readonly user = inject(User);
  readonly url = input.required<string>();
  readonly data = input.required<LoyaltyFrameData>();

  protected async closeIfRegistered(message: { isSuccess?: boolean } | null): Promise<void> {
    if (message?.isSuccess !== true) return;
    const { foreignId } = await this.user.getUserSettings(true);
    if (this.destroyRef.destroyed) return;
    if (foreignId) this.dialog.cancel();
    else console.warn('NO FOREIGN ID');
  }
}
