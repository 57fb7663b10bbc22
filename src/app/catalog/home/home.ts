import { Component, inject } from '@angular/core';
import { NextDeliveryWidget } from '../../areas/next-delivery/next-delivery';
import { Config } from '../../frame/config/config';

/** The shop's first screen. */
@Component({ selector: 'qv-home', imports: [NextDeliveryWidget], templateUrl: './home.html' })
export class HomeCtrl {
  protected readonly config = inject(Config);
}
