import { Injectable, inject } from '@angular/core';
import { Events } from '../frame/events';
import { translate } from '../frame/filters/translate';
import { POPUP_SIZE } from './finish-message';

/**
 * Browsers open a window only right after a tap, and a wallet's or card's page comes only once the shop has made sure that
 * all is as the shopper has read it. So its window opens first, and waits. It never hides what the shop has to say.
 */
@Injectable({ providedIn: 'root' })
export class WaitingWindow {
  private popup?: Window | null;

  constructor() {
    const close = () => this.close();
    inject(Events).on('mDesign.shown', close);
    addEventListener('pagehide', close);
  }

  /** Opens at once; unless the work takes it, it closes in the end. */
  during<T>(work: () => Promise<T>): Promise<T> {
    if (!globalThis.nativeShell) {
      const [top, left] = [screen.height / 3 - 300, screen.width / 2 - 300];
      this.popup = window.open('', '_blank', `${POPUP_SIZE},top=${top},left=${left}`);
      if (this.popup) this.popup.document.body.textContent = translate('Loading...');
    }
    return work().finally(() => this.close());
  }

  /** For a page, if there is one: the browser may have blocked it. */
  take(): Window | undefined {
    const { popup } = this;
    this.popup = undefined;
    return popup ?? undefined;
  }

  private close(): void {
    this.take()?.close();
  }
}
