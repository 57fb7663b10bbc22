import { Component, inject, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { Api } from '../../frame/api/api';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';
import { task } from '../../frame/task';
import { OwnWindow } from '../own-window';

/** Asks for consent to the terms and the privacy policy. */
@Component({
  selector: 'policy-approval',
  imports: [FormsModule, OwnWindow, QvDialog, TranslatePipe],
  templateUrl: './policy-approval.html',
  styles: '.notice { margin-block-end: var(--s3); }',
})
export class PolicyApproval {
  private readonly api = inject(Api);
  private readonly dialog = inject(OpenDialog);
  readonly userId = input.required<number>();
  readonly allowClosing = input(true);

  protected policyApproval = false;
  protected showError = false;

  protected readonly close = () => this.dialog.hide();

  protected readonly submit = task(async () => {
    this.showError = !this.policyApproval;
    if (this.showError) return;
    const url = `/retailers/:rid/users/${this.userId()}`;
    await this.api.request({ method: 'PATCH', url, data: { policyApproval: true } });
    this.close();
  });
}
