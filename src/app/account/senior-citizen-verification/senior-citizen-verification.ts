import { Component, inject, input } from '@angular/core';
import { FormsModule, NgForm } from '@angular/forms';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { TypedAs } from '../../frame/widgets/typed-as';
import type { UserSettings } from '../types';
import { User } from '../user';

/** Asks for an id number, which the back end checks. */
@Component({
  selector: 'qv-senior-citizen-verification',
  imports: [FormsModule, QvDialog, QvIcon, TranslatePipe, TypedAs],
  templateUrl: './senior-citizen-verification.html',
  styles: `
    form,
    .field {
      margin-block: var(--s4);
    }

    .done {
      color: var(--success);
      font-size: 56px;
    }
  `,
})
export class SeniorCitizenVerification {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  protected readonly design = inject(MDesign);
  private readonly user = inject(User);
  /** One record for good: it says when the check has succeeded. */
  readonly userData = input.required<UserSettings>();
  protected idNumber = '';
  protected processing = false;

  protected text(part: 'title' | 'explanation', fallback: string): string {
    return this.config.retailer?.seniorCitizenTexts?.[part]?.[this.config.language.id] || translate(fallback);
  }

  protected async check({ valid }: NgForm): Promise<void> {
    if (!valid || this.processing) return;
    this.processing = true;
    try {
      const url = '/v2/retailers/:rid/users/:uid/_verify-senior-citizen';
      await this.api.request({ method: 'POST', url, data: { idNumber: this.idNumber } });
      await this.user.getUserSettings(true);
    } catch {
      // The shopper has been told why, and may type it anew.
    }
    this.processing = false;
  }
}
