import { inject } from '@angular/core';
import { DEBUGGING_PROVIDERS } from '../analytics/enums';
import { Config } from '../frame/config/config';
import { MOBILE_SERVICE_ID } from '../frame/enums';
import { loadScript } from '../frame/load-script';

const SCRIPT_VERSION = '6';

/** Records what shoppers do in the phone app, where the retailer has switched that on. */
export async function recordScreens(): Promise<void> {
  const config = inject(Config);
  if (!globalThis.nativeShell || !qv.screenRecorder) return;
  await config.waitForInit();
  const recorder = config.retailer?.debuggingProviders?.[DEBUGGING_PROVIDERS.HOTJAR]?.[MOBILE_SERVICE_ID];
  const siteId = Number(recorder?.extraData);
  if (!recorder?.isActive || !recorder.extraData || !Number.isInteger(siteId)) return;
  await loadScript(`${qv.screenRecorder}${siteId}.js?sv=${SCRIPT_VERSION}`);
}
