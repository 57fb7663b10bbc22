import { Component, inject, input } from '@angular/core';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { name } from '../../frame/filters/name';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { task } from '../../frame/task';
import { QvIcon } from '../../frame/icons/icon';
import { FORM } from '../../frame/widgets/checked';
import { TypedAs } from '../../frame/widgets/typed-as';
import type { UserSettings } from '../types';
import { User } from '../user';

/** Asks senior citizens for their id number, which the back end checks. */
@Component({
  selector: 'qv-senior-citizen-verification',
  imports: [FORM, QvDialog, QvIcon, TranslatePipe, TypedAs],
  templateUrl: './senior-citizen-verification.html',
  styles: `
    form {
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
  protected readonly dialog = inject(OpenDialog);
  private readonly user = inject(User);
  /** The shared object `User.settings`. Its `isSeniorCitizen` is true once the check has succeeded. */
  readonly userData = input.required<UserSettings>();
  protected idNumber = '';
  protected readonly idProblem = (id: string) =>
    /^\d{9}$/.test(id) ? undefined : translate(id ? 'Invalid id' : 'Please enter your id');

  protected text(part: 'title' | 'explanation', fallback: string): string {
    const texts = this.config.retailer?.seniorCitizenTexts;
    return name(texts, part) || name(texts?.[part]) || translate(fallback);
  }

  protected readonly check = task(async () => {
    const url = '/v2/retailers/:rid/users/:uid/_verify-senior-citizen';
    await this.api.request({ method: 'POST', url, data: { idNumber: this.idNumber } });
    await this.user.getUserSettings(true);
  });
}
