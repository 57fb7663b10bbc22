import { bootstrapApplication } from '@angular/platform-browser';
import { App } from './app/app';
import { appConfig } from './app/app.config';
import { fetchPart } from './app/frame/fetch-part';
import { idle } from './app/frame/later';
import { installTheme } from './app/frame/theme/theme';

installTheme();
bootstrapApplication(App, appConfig)
  .then(idle)
  .then(() => fetchPart(() => import('./app/frame/icons/symbols')))
  .catch(error => console.error(error));
