import { Injector, NgZone } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Api } from './api/api';
import { Retailer } from './config/retailer';
import { MOBILE_SERVICE_ID } from './enums';
import { Events } from './events';
import { loadScript } from './load-script';
import { Notifications } from './notifications';
import { quietly } from './quietly';
import type { PushMessage } from './shell/native-shell';
import { NativeShellService } from './shell/native-shell-service';
import { wait } from './wait';

/** What the app uses of the library for push messages in a browser. The library's scripts define `pushMessaging`. */
interface PushMessaging {
  /** Asks the shopper for permission, and resolves with the push token. Rejects if the shopper refuses. */
  connect(options: {
    apiKey: string;
    senderId: string;
    serviceWorker: ServiceWorkerRegistration;
    onMessage: (data: PushMessage) => void;
  }): Promise<string>;
}

declare global {
  var pushMessaging: PushMessaging | undefined;
}

/** Connects this device with the phone's or the browser's push service, and sends the push token to the back end. */
export async function connectPush(injector: Injector): Promise<void> {
  const [events, notifications] = [injector.get(Events), injector.get(Notifications)];
  const { settings, androidNotificationIconColor } = await injector.get(Retailer).getRetailerSettings();
  const sendToken = (appToken: string, service: 'FCM' | 'APN') => {
    notifications.data = { token: appToken, service };
    events.emit('qvNotifications.tokenChanged');
    const data = { serviceId: MOBILE_SERVICE_ID, service, appToken };
    const request = { method: 'POST', url: '/retailers/:rid/apptokens', data };
    quietly(injector.get(Api).request(request, { fireAndForgot: true }));
  };
  const handleMessage = (message: PushMessage) =>
    injector.get(NgZone).run(() => {
      const { additionalData } = message;
      events.emit('qvNotifications.notificationAccepted', { ...message, ...additionalData });
      // Opens the special if the shopper has tapped the message, but not if it has arrived while the app was open.
      const { specialId: ssid, foreground } = additionalData ?? {};
      if (ssid && !foreground) injector.get(StateService).go('app.specials.special', { ssid });
    });
  const native = injector.get(NativeShellService);
  if (!native.shell) {
    const token = await quietly(connectBrowser(handleMessage));
    if (token) sendToken(token, 'FCM');
    return;
  }
  const { platform, push } = await native.ready;
  const iconColor = androidNotificationIconColor || (settings.siteColor && `#${settings.siteColor}`) || undefined;
  const channel = push?.init({ android: { iconColor }, ios: { sound: true } });
  channel?.on('registration', ({ registrationId }) => sendToken(registrationId, platform === 'ios' ? 'APN' : 'FCM'));
  channel?.on('notification', handleMessage);
}

async function connectBrowser(onMessage: (data: PushMessage) => void): Promise<string | undefined> {
  const { apiKey, senderId, scripts, serviceWorker } = qv.push!;
  // Waits until the page is loaded, so that the library doesn't delay the shop.
  if (document.readyState !== 'complete') await new Promise(loaded => window.addEventListener('load', loaded));
  await wait(1000);
  for (const script of scripts) await loadScript(script);
  const registration = await navigator.serviceWorker.register(serviceWorker);
  return globalThis.pushMessaging?.connect({ apiKey, senderId, serviceWorker: registration, onMessage });
}
