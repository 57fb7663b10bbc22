import { Injectable, inject } from '@angular/core';
import { Events } from '../frame/events';
import { translate } from '../frame/filters/translate';
import { openEmptyWindow } from '../frame/widgets/empty-window';
import { POPUP_SIZE } from './finish-message';

/**
 * Opens an empty window right after a tap, and later a payment page in it. Browsers block windows that don't open right
 * after a tap, but the order has to be checked before the page can open. If the web shop shows a dialog meanwhile, the
 * window closes, because it would hide the dialog.
 */
@Injectable({ providedIn: 'root' })
export class WaitingWindow {
  private popup?: Window;

  constructor() {
    const close = () => this.closeWindow();
    inject(Events).on('mDesign.shown', close);
    addEventListener('pagehide', close);
  }

  /**
   * Opens the window, and runs `work`, which may take the window for its page. If it doesn't, closes the window
   * afterwards.
   */
  openDuring<T>(work: () => Promise<T>): Promise<T> {
    if (!globalThis.nativeShell) {
      const [top, left] = [screen.height / 3 - 300, screen.width / 2 - 300];
      this.popup = openEmptyWindow(`${POPUP_SIZE},top=${top},left=${left}`);
      if (this.popup) this.popup.document.body.textContent = translate('Loading...');
    }
    return work().finally(() => this.closeWindow());
  }

  /**
   * Hands the window over to the caller, who shows a page in it. Returns undefined if there is no window, for example
   * because the browser has blocked it.
   */
  takeWindow(): Window | undefined {
    const { popup } = this;
    this.popup = undefined;
    return popup;
  }

  private closeWindow(): void {
    this.takeWindow()?.close();
  }
}
