import { provideZoneChangeDetection } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import '../../app/frame/icons/symbols';
import { Config } from '../../app/frame/config/config';
import { ExpressDelivery } from '../../app/areas/express-delivery';
import { Widgets } from './widgets';

document.documentElement.dir = new URLSearchParams(location.search).get('dir') ?? 'ltr';

qv.maps = { script: 'http://maps/script.js', outlines: 'http://maps/outlines' };
const config = { waitForInit: () => Promise.resolve(true), language: { id: 2 } };

/** Offers the first time of the third day as an express delivery, whatever the cart. */
const express: Pick<ExpressDelivery, 'find' | 'choose'> = {
  find: days => ({ option: { ...days[2], times: [days[2].times[1]] }, slot: days[2].times[1], text: 'Express' }),
  choose: async () => true,
};

bootstrapApplication(Widgets, {
  providers: [
    { provide: ExpressDelivery, useValue: express },
    { provide: Config, useValue: config },
    provideZoneChangeDetection({ eventCoalescing: true, runCoalescing: true }),
  ],
}).catch(error => console.error(error));
