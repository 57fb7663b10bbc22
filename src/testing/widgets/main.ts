import { provideZoneChangeDetection } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import '../../app/frame/icons/symbols';
import { DeliveryMode } from '../../app/areas/delivery-mode';
import { Config } from '../../app/frame/config/config';
import { Links } from '../../app/frame/routing/links';
import { replaceLostPictures } from '../../app/frame/widgets/lost-pictures';
import { EnLanguage, loadTexts } from '../../app/translations/languages';
import { Widgets } from './widgets';

document.documentElement.dir = new URLSearchParams(location.search).get('dir') ?? 'ltr';

qv.maps = { script: 'http://maps/script.js', outlines: 'http://maps/outlines' };
const config = { waitForInit: () => Promise.resolve(true), language: { id: 2 } };

const page = {
  providers: [
    { provide: Config, useValue: config },
    { provide: DeliveryMode, useValue: { setting: {} } },
    { provide: Links, useValue: { openLinkInApp: () => undefined } },
    provideZoneChangeDetection({ eventCoalescing: true, runCoalescing: true }),
  ],
};
replaceLostPictures();
loadTexts(EnLanguage)
  .then(() => bootstrapApplication(Widgets, page))
  .catch(error => console.error(error));
