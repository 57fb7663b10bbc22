import '../setup';
import { provideZoneChangeDetection } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import '../../app/frame/icons/symbols';
import { Widgets } from './widgets';

document.documentElement.dir = new URLSearchParams(location.search).get('dir') ?? 'ltr';

bootstrapApplication(Widgets, {
  providers: [provideZoneChangeDetection({ eventCoalescing: true, runCoalescing: true })],
}).catch(error => console.error(error));
