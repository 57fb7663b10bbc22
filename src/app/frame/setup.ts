import { TransitionService } from '@uirouter/angular';
import { EnvironmentProviders, ErrorHandler, Provider, inject, provideAppInitializer } from '@angular/core';
import { followLanguage } from '../translations/follow-language';
import { SET_PARAMETERS } from './api/api-provider';
import { Failures } from './api/failures';
import { setParameters } from './api/set-parameters';
import { Config } from './config/config';
import { QvDialogUrlManager } from './dialogs/url-dialogs';
import { fill } from './hook';
import { Root } from './root';
import { Access } from './routing/access';
import { openLinksOutside } from './shell/links';
import { NativeShellService } from './shell/native-shell-service';
import { Links } from './routing/links';
import { PageMeta } from './routing/page-meta';
import { Places } from './routing/places';
import { Errors } from './start/errors';
import { OpeningChain } from './start/opening-chain';
import { uncover } from './start/uncover';

/** What this subsystem fills and starts: hooks, dialogs by address, work at start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  { provide: ErrorHandler, useClass: Errors },
  fill(SET_PARAMETERS, setParameters),
  provideAppInitializer(() => {
    // First, because it may shorten the address that opened the app.
    const { texts } = inject(Config);
    followLanguage();
    inject(Failures);
    inject(Access);
    inject(PageMeta);
    inject(Places);
    inject(Links).followClicks();
    void inject(OpeningChain).run();
    inject(QvDialogUrlManager);
    if (inject(NativeShellService).shell) openLinksOutside();
    const root = inject(Root);
    const transitions = inject(TransitionService);
    transitions.onStart({}, () => void (root.promotionTooltip = null));
    transitions.onSuccess({}, uncover, { invokeLimit: 1 });
    return texts;
  }),
];
