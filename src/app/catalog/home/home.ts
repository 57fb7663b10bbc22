import { Component, inject } from '@angular/core';
import { Config } from '../../frame/config/config';

/** The shop's first screen. */
@Component({ selector: 'qv-home', templateUrl: './home.html' })
export class HomeCtrl {
  protected readonly config = inject(Config);
}
