import { Component, OnInit, inject, input } from '@angular/core';
import { User } from '../../../account/user';
import { Api } from '../../../frame/api/api';
import { Config } from '../../../frame/config/config';
import type { Promotion } from '../../../frame/config/types';
import { OpenDialog } from '../../../frame/dialogs/open-dialog';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../../frame/filters/translate';
import { QvIcon } from '../../../frame/icons/icon';
import { quietly } from '../../../frame/quietly';
import { task } from '../../../frame/task';
import { DisableEnter } from '../../../frame/widgets/disable-enter';

/**
 * The dialog of a retailer's promotion. If the promotion rewards invitations (`isReference`), the shopper can invite a
 * friend by email or with a code.
 */
@Component({
  selector: 'qv-single-promotion',
  imports: [DisableEnter, QvDialog, QvIcon, TranslatePipe],
  templateUrl: './single-promotion.html',
  styleUrl: './single-promotion.scss',
})
export class SinglePromotion implements OnInit {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly user = inject(User);
  protected readonly dialog = inject(OpenDialog);
  readonly promotion = input.required<Promotion>();

  protected email = '';
  protected promoCode = '';
  protected sentSuccessfully = false;

  ngOnInit(): void {
    const { id, isReference } = this.promotion();
    if (!isReference) return;
    quietly(this.user.getUserSettings().then(user => (this.promoCode = `${id}-${user.id}`)));
  }

  protected copy(code: HTMLElement): void {
    getSelection()?.selectAllChildren(code);
    // In the frame of a hub, browsers don't allow `navigator.clipboard`.
    document.execCommand('copy');
  }

  /** Sends the invitation. Without a valid email address, the back end refuses the request and says why. */
  protected readonly sendEmail = task(async () => {
    const url = `/v2/retailers/:rid/users/:uid/promotions/${this.promotion().id}`;
    const data = { to: this.email || undefined, baseUrl: `https://${this.config.retailer?.domain}/` };
    await this.api.request({ method: 'POST', url, data });
    this.sentSuccessfully = true;
  });
}
