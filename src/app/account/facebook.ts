import { Injectable, inject } from '@angular/core';
import { Api } from '../frame/api/api';
import type { RequestError } from '../frame/api/types';
import { MDesign } from '../frame/dialogs/m-design';
import { translate } from '../frame/filters/translate';
import { NativeShellService } from '../frame/shell/native-shell-service';
import type { FacebookLogin } from '../frame/shell/native-shell';
import { Session } from './session';
import type { SessionResponse } from './types';

/** An error from the phone's Facebook plug-in, or one that this service throws. */
interface FacebookFailure {
  errorCode?: number | string;
  errorMessage?: string;
  message?: string;
}

const CANCELLED = 4201;
const ATTEMPTS = 3;

/** Logs a shopper in with a Facebook account, in the phone app. */
@Injectable({ providedIn: 'root' })
export class Facebook {
  private readonly api = inject(Api);
  private readonly design = inject(MDesign);
  private readonly session = inject(Session);
  private readonly shell = inject(NativeShellService).shell;

  get isAvailable(): boolean {
    return !!this.shell?.facebook;
  }

  /**
   * Logs in to Facebook, then to the shop. If that fails, shows an alert and rejects. If the shopper has cancelled, or
   * somebody else has begun to log in meanwhile, shows nothing and rejects with undefined.
   */
  async login(): Promise<void> {
    const isLast = this.session.beginLogin();
    try {
      const { email, accessToken } = await this.logInToFacebook(this.shell!.facebook!);
      await this.logInToShop(isLast, accessToken, email);
    } catch (error) {
      const { errorCode, errorMessage, message } = error as FacebookFailure;
      if (Number(errorCode) === CANCELLED || !isLast()) throw undefined;
      const parts = [translate('Facebook login failed'), translate(errorMessage || message), errorCode];
      void this.design.alert(parts.filter(Boolean).join(' - '));
      throw error;
    }
  }

  /** Tries again if the plug-in has granted access but isn't connected. */
  private async logInToFacebook(plugin: FacebookLogin): Promise<{ email?: string; accessToken: string }> {
    for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
      const { authResponse } = await plugin.login(['email']);
      if (!authResponse) throw new Error('No auth response');
      const { email } = await plugin.api('/me');
      const status = await plugin.getLoginStatus(true);
      if (status.status === 'connected' && status.authResponse) return { email, ...status.authResponse };
    }
    throw new Error('Not connected');
  }

  private async logInToShop(isLast: () => boolean, access_token: string, email?: string): Promise<void> {
    const url = 'retailers/:rid/sessions/facebook';
    const answer = await this.api
      .request<SessionResponse>({ method: 'POST', url, data: { access_token } }, { hideError: true })
      .catch(({ response }: RequestError) => {
        throw new Error(response?.error);
      });
    // Somebody else has begun to log in, so this shopper has given up their login.
    if (!isLast()) throw { errorCode: CANCELLED };
    if (!answer?.token) throw new Error('Unknown facebook login error');
    this.session.setUserLoginData({ ...answer, uid: answer.userId, email }, true);
  }
}
