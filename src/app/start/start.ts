import { Location } from '@angular/common';
import { Injector, inject, runInInjectionContext } from '@angular/core';
import { OrganizationCheck } from '../account/organization-check';
import { Session } from '../account/session';
import { languages } from '../translations/languages';
import { keepLanguageInUrl, syncPageLanguage } from './follow-language';
import { Failures } from './requests/failures';
import { Config } from '../frame/config/config';
import { queryOf } from '../frame/config/start-address';
import { QvDialogUrlManager } from '../frame/dialogs/url-dialogs';
import { fetchPart } from '../frame/fetch-part';
import { idle } from '../frame/later';
import { Notifications } from '../frame/notifications';
import { Root } from '../frame/root';
import { Access } from './access';
import { BackButton } from '../frame/routing/back-button';
import { Destination } from '../frame/routing/destination';
import { Links } from '../frame/routing/links';
import { PageMeta } from '../frame/routing/page-meta';
import { Places } from '../frame/routing/places';
import { wait } from '../frame/wait';
import { openLinksOutside } from '../frame/shell/links';
import { isIos } from '../frame/shell/is-ios';
import { NativeShellService } from '../frame/shell/native-shell-service';
import { replaceLostPictures } from '../frame/widgets/lost-pictures';
import { ignoreRepeatedPresses } from '../frame/widgets/one-press';
import { updateTranslatedTexts } from '../frame/widgets/translated-texts';
import { openDeepLinks } from './deep-links';
import { showRetailerPromotion, storeInvitation } from './invitation';
import { OpeningChain } from './opening-chain';
import { createInsideOpener } from './show-inside';
import { switchToRetailerInUrl } from './switch-retailer';
import { emitWindowMessages } from './window-messages';

/** Starts the app's basic services in the order in which they need one another. Settles when the texts are loaded. */
export async function start(): Promise<void> {
  const injector = inject(Injector);
  // `Config` comes first, because it reads the URL that opened the app, which may contain a login.
  const config = inject(Config);
  const culture = queryOf(inject(Location).path()).get('lang');
  const wanted = languages.find(language => language.culture === culture);
  syncPageLanguage();
  keepLanguageInUrl();

  // These have to work even if something fails later: alerts, access checks, titles, links and the back button.
  inject(Failures);
  inject(Access);
  inject(PageMeta);
  inject(Places);
  inject(Links).followClicks();
  inject(QvDialogUrlManager);
  inject(BackButton).startListening();
  inject(OrganizationCheck);
  ignoreRepeatedPresses();
  replaceLostPictures();
  updateTranslatedTexts();
  emitWindowMessages();
  openDeepLinks();
  const { shell } = inject(NativeShellService);
  if (shell) openLinksOutside(createInsideOpener());
  const root = inject(Root);
  if (shell?.platform === 'ios' || isIos()) root.bodyClass.osType = 'ios';

  const { invitation, signOn } = inject(Destination).start;
  const session = inject(Session);
  const followLink = () => {
    storeInvitation(invitation);
    if (signOn) void session.logInFromLink(signOn);
  };
  const switching = switchToRetailerInUrl()?.then(followLink);
  if (!switching) followLink();
  // Comes before `showOpeningDialogs`, so that the phone asks for permission to show notifications before it asks for
  // permission to track.
  void inject(Notifications).register();
  void Promise.resolve(switching).then(() => {
    // Comes before the area dialog, because the app may reload as soon as the shopper has chosen an area.
    if (invitation) void runInInjectionContext(injector, showRetailerPromotion);
    void injector.get(OpeningChain).showOpeningDialogs();
    void idle()
      .then(() => fetchPart(() => import('./companions')))
      .then(({ startBackgroundWork }) => startBackgroundWork(injector));
  });
  // If the texts can't be loaded, the shop keeps its language.
  if (wanted) await config.setLanguage(wanted).catch(console.error);
  await config.texts;
  // Lets the services continue their work first, so that they request the first products before anything is drawn.
  await wait(0);
}
