import { Injectable, Injector, inject } from '@angular/core';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { textOfFailure, unknownError } from '../../frame/api/failure-text';
import { isOutage } from '../../frame/api/outage';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { translate } from '../../frame/filters/translate';
import { inTab } from '../../frame/kept';
import { insistAloud } from '../../frame/later';
import { Reload } from '../../frame/reload';
import type { Failure, Finished, RequestError } from '../../frame/api/types';
import { quietly } from '../../frame/quietly';

const INACTIVE_TOKEN = 'Token not active';
/** The shopper has yet to be told, once the app has started afresh, why it did. */
const ENDED_KEY = 'endedLogin';
/** The last one is no failure: the order stands, and whoever asked goes on to it. */
const UNSAID = ['Missing premise or street number', 'Branch not found', 'Already checked out'];

/** Tells the shopper of every failed request whose caller doesn't, and ends a login that the back end refuses. */
@Injectable({ providedIn: 'root' })
export class Failures {
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly injector = inject(Injector);
  private readonly session = inject(Session);
  /** The texts on show or waiting for it; a lost connection makes many requests fail alike. */
  private readonly shown = new Set<string>();
  private latest = Promise.resolve();

  constructor() {
    const events = inject(Events);
    events.on('qvApi.error', failure => this.show(failure));
    events.on('qvApi.response', finished => this.endRefusedLogin(finished));
    if (inTab.getItem(ENDED_KEY)) void this.tellOfEnd();
  }

  /** Only the login that is held now can end: a guest, or who came after it, would lose the cart. */
  private endRefusedLogin(finished: Finished): void {
    if (finished.login !== 'held' || !isExpired(finished)) return;
    const { isOnlyLinked, keptLogin } = this.session;
    // Who is logged in on the device still is.
    if (!isOnlyLinked || !keptLogin) inTab.setItem(ENDED_KEY, '1');
    this.session.isReloading = true;
    const reload = this.injector.get(Reload);
    if (isOnlyLinked) return reload.endLinkedLogin();
    this.session.expire();
    reload.clearAllStorage();
  }

  private async tellOfEnd(): Promise<void> {
    await this.config.waitForInit();
    await this.alert(INACTIVE_TOKEN);
    inTab.removeItem(ENDED_KEY);
  }

  private show(failure: RequestError): void {
    const { data, status, apiOptions, httpOptions, login: asker } = failure;
    // Who has left needn't hear of it, and whose login has expired hears of it when the app has started afresh.
    if (status === 401 && (asker === 'ended' || (asker && isExpired(failure)))) return;
    const body: Failure = data && typeof data === 'object' ? data : {};
    const { code, error, errors } = body;
    if (apiOptions.hideError || apiOptions.expectedStatus === status || code === 'deliveryTimeNotAvailable') return;
    // The screen says so itself, and offers another try.
    if (apiOptions.ownLoading && isOutage(failure)) return;
    const login = this.session.getUserLoginData();
    if (login?.branchKeyOrganization && !login.organizationBranches?.length) return;
    if (this.session.isSSOLoginInProgress) {
      this.session.isSSOLoginInProgress = false;
      return;
    }
    const problems = fieldErrors(errors);
    if (problems) return void this.alert(problems);
    if (asker === 'held' && (status === 401 || error === INACTIVE_TOKEN)) {
      if (!this.session.isOnlyLinked) this.session.setUserLoginData();
    } else if (error && UNSAID.includes(error)) return;

    if (body.missingProducts?.length) return void this.alertMissing(body, status);
    const offerActivation = (...texts: string[]) => void quietly(this.offerActivation(texts));
    if (code === 'loginAccountNotActivated') return offerActivation(error ?? '');
    if (code === 'registrationAccountNotActivated') {
      return offerActivation(
        'Your account requires activation.',
        'email with activation link have been sent to your email.',
        translate('the link is valid for {link_ttl} minutes').replace('{link_ttl}', this.linkLife),
      );
    }
    if (error === 'migratedUser' && this.config.retailer?.settings.isUserMigrationEnabled) {
      return void quietly(this.migrate());
    }
    if (/\/generate-otp-code|\/sessions\/token/.test(httpOptions.url)) return;
    void this.alert(textOfFailure({ data, status }));
  }

  /** Above the dialog in which the shopper may be, which may wait for them. */
  private get above() {
    return { multiple: !!this.design.activeDialog };
  }

  /** One after another. */
  private async alert(content: string): Promise<void> {
    if (this.shown.has(content)) return;
    this.shown.add(content);
    this.latest = this.latest.then(() => this.design.alert({ content, ...this.above }));
    await this.latest;
    this.shown.delete(content);
  }

  private async alertMissing({ error, missingProducts = [] }: Failure, status: number): Promise<void> {
    await this.alert(translate(error) || unknownError(status));
    const names = missingProducts.map(
      ({ names, title }) => (names?.[this.config.language.id] ?? Object.values(names ?? {})[0])?.short ?? title,
    );
    await this.alert(`${translate('You have some missing products in your cart', ':')} ${names.join(', ')}`);
  }

  /** The account waits for its e-mail address to be confirmed. */
  private async offerActivation(content: string[]): Promise<void> {
    if (!(await this.design.confirm({ content, ok: 'Send again', cancel: 'Close', ...this.above }))) return;
    await this.injector.get(User).resendActivationLink(this.session.emailForReActivation ?? '');
    const sent = 'A verification email will be sent to your email box. The link is valid for {link_ttl} minutes';
    await this.alert(translate(sent).replace('{link_ttl}', this.linkLife));
  }

  private async migrate(): Promise<void> {
    const { emailForReActivation } = this.session;
    const load = () => import('../../account/user-migration/user-migration-dialog');
    const { UserMigrationDialog } = await insistAloud(this.injector, load);
    await this.injector.get(UserMigrationDialog).goToUserMigrationDialog(emailForReActivation);
  }

  /** For how many minutes the link in the mail can be followed. */
  private get linkLife(): string {
    return this.config.retailer?.settings.userEmailVerificationExpirationMinutes ?? '';
  }
}

/** The back end no longer knows the login. With another text it refuses something else, such as a password. */
function isExpired({ status, data }: Finished): boolean {
  const { error } = (data ?? {}) as Failure;
  return status === 401 && (!error || error === INACTIVE_TOKEN);
}

/** One line for each field that the back end refuses. */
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
