import { Injectable, Injector, inject } from '@angular/core';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { requestErrorText, unknownErrorText } from '../../frame/api/failure-text';
import { isOutage } from '../../frame/api/outage';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { translate } from '../../frame/filters/translate';
import { inTab } from '../../frame/kept';
import { loadOrAlert } from '../../frame/later';
import { Reload } from '../../frame/reload';
import type { Failure, Finished, RequestError } from '../../frame/api/types';
import { quietly } from '../../frame/quietly';

const INACTIVE_TOKEN = 'Token not active';
/** Set before the app reloads because of an expired login, until the shopper has been told the reason. */
const ENDED_KEY = 'endedLogin';
/**
 * Errors for which no alert is shown. The last one is no real failure: the order was already placed, and the caller
 * shows it.
 */
const UNSAID = ['Missing premise or street number', 'Branch not found', 'Already checked out'];

/** Shows alerts for failed requests that their callers don't handle, and ends a login that the back end refuses. */
@Injectable({ providedIn: 'root' })
export class Failures {
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly injector = inject(Injector);
  private readonly session = inject(Session);
  /**
   * The texts of all open and waiting alerts. The same text isn't shown twice meanwhile, because a lost connection
   * makes many requests fail alike.
   */
  private readonly shown = new Set<string>();
  private latest = Promise.resolve();

  constructor() {
    const events = inject(Events);
    events.on('qvApi.error', failure => this.handleFailure(failure));
    events.on('qvApi.response', finished => this.endRefusedLogin(finished));
    if (inTab.getItem(ENDED_KEY)) void this.alertExpiredLogin();
  }

  /**
   * Ends the login if the back end has refused it. Responses to requests of a former login don't count. Otherwise, a
   * guest or the next shopper would lose their cart.
   */
  private endRefusedLogin(finished: Finished): void {
    if (finished.login !== 'held' || !hasLoginExpired(finished)) return;
    const { isLoginOnlyFromLink, storedLogin } = this.session;
    // A link with a login may have opened this page. If that login has expired, but another one is stored on the
    // device, the app continues with the stored one. The shopper needn't be told then.
    if (!isLoginOnlyFromLink || !storedLogin) inTab.setItem(ENDED_KEY, '1');
    this.session.isReloading = true;
    const reload = this.injector.get(Reload);
    if (isLoginOnlyFromLink) return reload.endLinkedLogin();
    this.session.expireLogin();
    reload.clearAllStorage();
  }

  private async alertExpiredLogin(): Promise<void> {
    await this.config.waitForInit();
    await this.alertOnce(INACTIVE_TOKEN);
    inTab.removeItem(ENDED_KEY);
  }

  private handleFailure(failure: RequestError): void {
    const { data, status, apiOptions, httpOptions, login: asker } = failure;
    // After a logout, the shopper needn't know that a request of the former login has failed. If the login has expired,
    // `endRefusedLogin` handles that.
    if (status === 401 && (asker === 'ended' || (asker && hasLoginExpired(failure)))) return;
    const body: Failure = data && typeof data === 'object' ? data : {};
    const { code, error, errors } = body;
    if (apiOptions.hideError || apiOptions.expectedStatus === status || code === 'deliveryTimeNotAvailable') return;
    // The screen itself shows that there is an outage, and offers to try again.
    if (apiOptions.ownLoading && isOutage(failure)) return;
    const login = this.session.getUserLoginData();
    if (login?.branchKeyOrganization && !login.organizationBranches?.length) return;
    if (this.session.isSSOLoginInProgress) {
      this.session.isSSOLoginInProgress = false;
      return;
    }
    const problems = fieldErrors(errors);
    if (problems) return void this.alertOnce(problems);
    if (asker === 'held' && (status === 401 || error === INACTIVE_TOKEN)) {
      if (!this.session.isLoginOnlyFromLink) this.session.setUserLoginData();
    } else if (error && UNSAID.includes(error)) return;

    if (body.missingProducts?.length) return void this.alertMissing(body, status);
    const offerActivation = (...texts: string[]) => void quietly(this.offerActivation(texts));
    if (code === 'loginAccountNotActivated') return offerActivation(error ?? '');
    if (code === 'registrationAccountNotActivated') {
      return offerActivation(
        'Your account requires activation.',
        'email with activation link have been sent to your email.',
        translate('the link is valid for {link_ttl} minutes').replace('{link_ttl}', this.linkLifeMinutes),
      );
    }
    if (error === 'migratedUser' && this.config.retailer?.settings.isUserMigrationEnabled) {
      return void quietly(this.openUserMigration());
    }
    if (/\/generate-otp-code|\/sessions\/token/.test(httpOptions.url)) return;
    void this.alertOnce(requestErrorText({ data, status }));
  }

  /** Options that open an alert above the current dialog. Otherwise, the alert would wait until that dialog closes. */
  private get optionsAboveDialog() {
    return { multiple: !!this.design.activeDialog };
  }

  /** Shows alerts one after another. */
  private async alertOnce(content: string): Promise<void> {
    if (this.shown.has(content)) return;
    this.shown.add(content);
    this.latest = this.latest.then(() => this.design.alert({ content, ...this.optionsAboveDialog }));
    await this.latest;
    this.shown.delete(content);
  }

  private async alertMissing({ error, missingProducts = [] }: Failure, status: number): Promise<void> {
    await this.alertOnce(translate(error) || unknownErrorText(status));
    const names = missingProducts.map(
      ({ names, title }) => (names?.[this.config.language.id] ?? Object.values(names ?? {})[0])?.short ?? title,
    );
    await this.alertOnce(`${translate('You have some missing products in your cart', ':')} ${names.join(', ')}`);
  }

  /**
   * Tells the shopper that they have to confirm their e-mail address first, and offers to send the activation link
   * again.
   */
  private async offerActivation(content: string[]): Promise<void> {
    if (!(await this.design.confirm({ content, ok: 'Send again', cancel: 'Close', ...this.optionsAboveDialog })))
      return;
    await this.injector.get(User).resendActivationLink(this.session.emailForReActivation ?? '');
    const sent = 'A verification email will be sent to your email box. The link is valid for {link_ttl} minutes';
    await this.alertOnce(translate(sent).replace('{link_ttl}', this.linkLifeMinutes));
  }

  private async openUserMigration(): Promise<void> {
    const { emailForReActivation } = this.session;
    const load = () => import('../../account/user-migration/user-migration-dialog');
    const { UserMigrationDialog } = await loadOrAlert(this.injector, load);
    await this.injector.get(UserMigrationDialog).goToUserMigrationDialog(emailForReActivation);
  }

  /** For how many minutes the activation link is valid. */
  private get linkLifeMinutes(): string {
    return this.config.retailer?.settings.userEmailVerificationExpirationMinutes ?? '';
  }
}

/**
 * Whether the back end no longer accepts the login. A 401 with any other error than `INACTIVE_TOKEN` refuses something
 * else, such as a password.
 */
function hasLoginExpired({ status, data }: Finished): boolean {
  const { error } = (data ?? {}) as Failure;
  return status === 401 && (!error || error === INACTIVE_TOKEN);
}

/** Returns the text of an alert, with one line for each field that the back end has refused. */
function fieldErrors(errors: Failure['errors'] = {}): string {
  const lines = Object.entries(errors).flatMap(([key, entry]: [string, unknown]) => {
    if (Array.isArray(entry)) {
      return entry.map(item =>
        item?.property && item.messages ? `${item.property} - ${item.messages.join(', ')}` : JSON.stringify(item),
      );
    }
    return (entry as { msg?: string } | null)?.msg ?? `${key} - ${JSON.stringify(entry)}`;
  });
  return lines.join('\n');
}
