import { Injectable, inject } from '@angular/core';
import { Config } from '../config/config';
import { Events } from '../events';
import { fetchLater } from '../later';
import { Root } from '../root';

/** What the shopper is asked when the app opens, one thing after another. */
@Injectable({ providedIn: 'root' })
export class OpeningChain {
  private readonly config = inject(Config);
  private readonly events = inject(Events);
  private readonly root = inject(Root);

  /** Settles when nothing more is asked. */
  async waitForInitDialog(): Promise<void> {
    if (!this.root.intiDialogClosed) await this.events.next('initDialog.closed');
  }

  async run(): Promise<void> {
    await this.config.waitForInit();
    this.root.intiDialogClosed = true;
    this.events.emit('initDialog.closed');
    void fetchLater();
  }
}

/** Whether the retailer's list of addresses without opening dialogs names this one. */
export const checkPopupDisabledUrls = (url: string, list?: string): boolean =>
  url !== '/' && !!list?.trim().includes(url.slice(0, -1));
