import { Injectable, inject } from '@angular/core';
import { TransitionService } from '@uirouter/angular';

/** The badge whose explanation is open; the same product may have others on the screen. A change of screen closes it. */
@Injectable({ providedIn: 'root' })
export class OpenTooltip {
  badge?: object;

  constructor() {
    inject(TransitionService).onStart({}, () => void (this.badge = undefined));
  }
}
