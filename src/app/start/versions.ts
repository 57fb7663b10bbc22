import { inject } from '@angular/core';
import { isPaying } from '../cart/paying';
import { Api } from '../frame/api/api';
import { MOBILE_SERVICE_ID } from '../frame/enums';
import { quietly } from '../frame/quietly';
import { Reload } from '../frame/reload';
import { Destination } from '../frame/routing/destination';

const SIX_HOURS = 6 * 60 * 60 * 1000;

/** Loads a page anew that has been open for long, once there is a newer release. */
export function followVersions(): void {
  const [api, destination, reload] = [inject(Api), inject(Destination), inject(Reload)];
  if (!qv.version) return;
  const due = Date.now() + SIX_HOURS;
  let isChecking = false;
  const checkActiveVersion = async () => {
    if (isChecking || Date.now() < due) return;
    isChecking = true;
    const url = `/v2/services/${MOBILE_SERVICE_ID}/versions/active`;
    const answer = await quietly(api.request<{ version?: string }>({ url }, { fireAndForgot: true }));
    isChecking = false;
    // Whoever comes back from the bank's app goes on paying.
    if (!answer?.version || answer.version === qv.version || isPaying(destination)) return;
    qv.version = answer.version;
    reload.reload();
  };
  setInterval(checkActiveVersion, SIX_HOURS);
  window.addEventListener('focus', checkActiveVersion);
  document.addEventListener('visibilitychange', () => void (document.hidden || checkActiveVersion()));
}
