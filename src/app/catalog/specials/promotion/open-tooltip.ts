import { Injectable, inject } from '@angular/core';
import { TransitionService } from '@uirouter/angular';

/**
 * Stores the badge whose explanation is open. The product alone wouldn't say which one that is, because it may have
 * several badges on the screen. When the shopper opens another screen, the explanation closes.
 */
@Injectable({ providedIn: 'root' })
export class OpenTooltip {
  badge?: object;

  constructor() {
    inject(TransitionService).onStart({}, () => void (this.badge = undefined));
  }
}
