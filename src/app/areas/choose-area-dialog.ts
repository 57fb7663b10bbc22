import { Injectable, inject } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';
import { openUnbuilt } from '../frame/unbuilt/unbuilt';
import type { IndexedArea } from './types';

/** An area to take at once, with the path of the page that needs it. */
export type GivenArea = Pick<IndexedArea, 'id' | 'name' | 'deliveryTypeId' | 'branch' | 'retailer'> & { path: string };

/** Lets the shopper choose where the order goes. */
@Injectable({ providedIn: 'root' })
export class ChooseAreaDialog {
  private readonly design = inject(MDesign);

  /**
   * Settles once the dialog has gone, whichever way; fails while an order is being edited. Answers nothing when no
   * dialog opens, because one is open already or the shipment is being tracked.
   *
   * @param allowClosing The shopper may go on without choosing.
   * @param doNotAllowChooseRetailers Never lists the areas of all retailers.
   * @param areaName Is looked for at once.
   * @param openPickup Starts with the pickup branches.
   * @param area Is taken without a dialog while `disablePopupOnCurrentRoute` of `Root` is set.
   */
  show(
    _allowClosing = false,
    _doNotAllowChooseRetailers = false,
    _areaName?: string | null,
    _openPickup = false,
    _area?: GivenArea,
  ): Promise<void> | undefined {
    return openUnbuilt(this.design, 'Change Area') as Promise<void>;
  }
}
