import { Component, Injector, OnDestroy, OnInit, inject, viewChild } from '@angular/core';
import { FormsModule, NgForm } from '@angular/forms';
import type { RequestError } from '../../../frame/api/types';
import { Retailer } from '../../../frame/config/retailer';
import { OpenDialog } from '../../../frame/dialogs/open-dialog';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe, translate } from '../../../frame/filters/translate';
import { focusHeading } from '../../../frame/widgets/focus-heading';
import { Captcha } from '../../captcha/captcha';
import { QvCaptcha } from '../../captcha/qv-captcha';
import { CodeBoxes } from '../../code-boxes/code-boxes';
import { User } from '../../user';
import { AccountDeletionSrv } from './account-deletion-srv';

type View = 'captcha' | 'authentication' | 'confirmation' | 'alreadyDeleted' | 'notification' | 'error';

/** After this many refused codes and requests for a new code, the next one locks the dialog for a minute. */
const TRIES_ALLOWED = 5;
const LOCKED_MS = 60_000;

/**
 * Asks the shopper to solve a captcha, enter a code from an e-mail and type a confirmation. Then requests the deletion.
 */
@Component({
  selector: 'account-deletion',
  imports: [Captcha, CodeBoxes, FormsModule, QvDialog, TranslatePipe],
  templateUrl: './account-deletion.html',
  styleUrl: './account-deletion.scss',
})
export class AccountDeletionCtrl implements OnInit, OnDestroy {
  private readonly captcha = inject(QvCaptcha);
  private readonly dialog = inject(OpenDialog);
  private readonly injector = inject(Injector);
  private readonly retailer = inject(Retailer);
  private readonly service = inject(AccountDeletionSrv);
  private readonly user = inject(User);
  private readonly form = viewChild(NgForm);

  protected readonly CONFIRM_PATTERN = 'CONFIRM';
  protected view?: View;
  /** Whether to show that the last code was refused. */
  protected isError = false;
  protected errorMessage = '';
  protected isInProgress = true;
  protected isRequestsLimit = false;
  protected mfaCode = '';
  protected mfaCodeLength = 0;
  protected confirmInput = '';
  protected userEmail = '';
  protected customerServicePhone = '';
  private numOfDaysUntilDeletion = 0;
  private tries = 0;
  private unlocking?: ReturnType<typeof setTimeout>;

  protected readonly closeDialog = () => this.dialog.hide();

  ngOnInit(): void {
    void this.runStep(async () => {
      const [{ email = '' }, { contactPhone = '' }] = await Promise.all([
        this.user.getUserSettings(),
        this.retailer.getRetailerSettings(),
      ]);
      Object.assign(this, { userEmail: email, customerServicePhone: contactPhone });
      const { status, codeLength, numOfDaysUntilDeletion } = await this.service.isAccountDeleted();
      this.mfaCodeLength = codeLength;
      this.numOfDaysUntilDeletion = numOfDaysUntilDeletion;
      this.view = status ? 'alreadyDeleted' : 'captcha';
    });
  }

  ngOnDestroy(): void {
    clearTimeout(this.unlocking);
  }

  protected get heading(): string {
    if (!this.view) return '';
    const key = this.isFinalView ? this.view.replace('alreadyDeleted', 'already_deleted') : 'init';
    return translate(`account_deletion_${key}_title`, this.numOfDaysUntilDeletion).replace(
      '{numOfDaysUntilDeletion}',
      String(this.numOfDaysUntilDeletion),
    );
  }

  /** Whether there is no further step, so that the shopper can only close the dialog. */
  protected get isFinalView(): boolean {
    return this.view === 'alreadyDeleted' || this.view === 'notification' || this.view === 'error';
  }

  protected get codeDescription(): string {
    return translate('account_deletion_authentication_description').replace('{userEmail}', () => this.userEmail);
  }

  protected get canSubmitStep(): boolean {
    if (this.isInProgress || this.isRequestsLimit || !this.form()?.valid) return false;
    if (this.view === 'authentication') return this.mfaCode.length === this.mfaCodeLength;
    return this.view !== 'confirmation' || this.confirmInput === this.CONFIRM_PATTERN;
  }

  protected async next(): Promise<void> {
    if (!this.canSubmitStep) return;
    await this.runStep(async () => {
      if (this.view === 'captcha') {
        await this.service.createSession(this.captcha.getLastCaptchaVerifyHash());
        await this.service.sendMfaCode();
        this.view = 'authentication';
      } else if (this.view === 'authentication') {
        await this.checkCode();
      } else {
        await this.service.requestAccountDeletion(this.mfaCode);
        this.view = 'notification';
      }
    });
  }

  protected async sendMfaCode(): Promise<void> {
    if (this.isInProgress) return;
    this.countAndLimitAttempts();
    if (!this.isRequestsLimit) await this.runStep(() => this.service.sendMfaCode());
  }

  private async checkCode(): Promise<void> {
    try {
      await this.service.validateMfaCode(this.mfaCode);
      this.isError = false;
      this.view = 'confirmation';
    } catch (failure) {
      const { response, statusCode } = failure as RequestError & { response?: Refusal };
      if (!(statusCode >= 400 && statusCode < 500) || response?.sessionExpired) throw failure;
      this.isError = true;
      this.countAndLimitAttempts();
      this.mfaCode = '';
      this.errorMessage = response?.message ?? 'The code is invalid or expired';
    }
  }

  private countAndLimitAttempts(): void {
    if (this.tries < TRIES_ALLOWED) return void this.tries++;
    this.isError = false;
    this.isRequestsLimit = true;
    this.unlocking ??= setTimeout(() => {
      this.tries = 0;
      this.isRequestsLimit = false;
      this.unlocking = undefined;
    }, LOCKED_MS);
  }

  private async runStep(step: () => Promise<unknown>): Promise<void> {
    const before = this.view;
    this.isInProgress = true;
    try {
      await step();
    } catch {
      this.view = 'error';
    } finally {
      this.isInProgress = false;
    }
    // The boxes for the code set the focus themselves.
    if (before && this.view !== before && this.view !== 'authentication') {
      focusHeading(this.injector, 'account-deletion');
    }
  }
}

interface Refusal {
  message?: string;
  sessionExpired?: boolean;
}
