import { inject } from '@angular/core';
import { ChosenArea } from '../../areas/chosen-area';
import { Session } from '../../account/session';
import { Config } from '../../frame/config/config';
import { Retailer } from '../../frame/config/retailer';
import { MOBILE_SERVICE_ID } from '../../frame/enums';
import { NativeShellService } from '../../frame/shell/native-shell-service';
import { versionHeaders, joinUrl } from '../../frame/api/address';
import { overrideMethod } from '../../frame/api/api';
import type { HttpAnswer, HttpOptions } from '../../frame/api/http';

/**
 * Completes a request for the back end: adds the host, the ids in the path, the login token and the app's version.
 * Waits for what it needs, so a path with ":bid" waits until a branch is chosen. Rejects a path with ":uid" if nobody
 * is logged in, or if another shopper has logged in meanwhile.
 */
export async function setParameters(http: HttpOptions): Promise<void> {
  const chosen = inject(ChosenArea);
  const config = inject(Config);
  const retailer = inject(Retailer);
  const session = inject(Session);
  const shell = inject(NativeShellService);

  overrideMethod(http);
  const asking = session.getUserLoginData();
  const [host] = await Promise.all([
    /^https?:\/\//.test(http.url) ? '' : retailer.getRetailerMainDomain(),
    http.url.includes(':bid') && chosen.waitForBranchId(),
    config.appId && shell.ready,
  ]);

  let url = http.url.replace(':rid', String(config.retailerId));
  if (chosen.branch) url = url.replaceAll(':bid', String(chosen.branch.id));
  const login = session.getUserLoginData();
  if (url.includes(':uid')) {
    const isLate = session.isReloadingForNext && http.method !== 'GET';
    if (!login || isLate || (asking && asking.uid !== login.uid)) throw refuseForLogin(http);
    url = url.replace(':uid', String(login.uid));
  }
  // A path may contain a key from the page's URL. If that key is "..", the request would go to a different path.
  if (/\/\.\.?(\/|$)/.test(url)) throw emptyAnswer(http, 404);
  http.url = host ? joinUrl(host, url) : url;

  http.params = { ...http.params, appId: MOBILE_SERVICE_ID };
  http.headers = { ...http.headers, ...versionHeaders() };
  const token = session.getAuthorizationToken();
  if (!token || !retailer.isBackEndUrl(http.url)) return;
  http.headers['Authorization'] = token;
  http.isLoginHeld = () => session.isCurrentToken(token);
}

function refuseForLogin(http: HttpOptions): HttpAnswer {
  http.isLoginHeld = () => false;
  return emptyAnswer(http, 401);
}

const emptyAnswer = (config: HttpOptions, status: number): HttpAnswer => ({
  data: null,
  status,
  statusText: '',
  headers: new Headers(),
  config,
});
