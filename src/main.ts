import { bootstrapApplication } from '@angular/platform-browser';
import { App } from './app/app';
import { appConfig } from './app/app.config';
import { installTheme } from './app/frame/theme/theme';

installTheme();
bootstrapApplication(App, appConfig)
  .then(() => import('./app/frame/icons/symbols'))
  .catch(error => console.error(error));
