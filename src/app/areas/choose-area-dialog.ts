import { Injectable, inject } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';
import { openUnbuilt } from '../frame/unbuilt/unbuilt';

/** Lets the shopper choose where the order goes. */
@Injectable({ providedIn: 'root' })
export class ChooseAreaDialog {
  private readonly design = inject(MDesign);

  show(_allowClosing = false, _doNotAllowChooseRetailers = false, _areaName?: string | null): Promise<unknown> {
    return openUnbuilt(this.design, 'Change Area');
  }
}
