import { Component, DestroyRef, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { BarcodeScanner } from '../../catalog/barcode-scanner/barcode-scanner';
import { Api } from '../../frame/api/api';
import { outageText } from '../../frame/api/outage';
import { MDesign } from '../../frame/dialogs/m-design';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { quietly } from '../../frame/quietly';
import { Destination, type Opening } from '../../frame/routing/destination';
import { IconButton } from '../../frame/widgets/icon-button';
import { OrderEdit } from '../../orders/edit/order-edit';
import { Orders } from '../../orders/orders';
import { CHECKOUT_METHODS } from '../../areas/enums';
import { PROCESS } from '../step-order';

const STORE_CHECKOUT: Opening = [PROCESS, { method: CHECKOUT_METHODS.VALUES.PICK_AND_GO }];

/**
 * The first screen of Pick & Go, for shoppers in a branch. They scan the barcode of a shopping cart, and the store
 * packs and delivers what is in it.
 */
@Component({
  selector: 'pick-and-go',
  imports: [IconButton, QvIcon, TranslatePipe],
  templateUrl: './pick-and-go.html',
  styleUrl: '../before/before.scss',
})
export class PickAndGoCtrl {
  private readonly api = inject(Api);
  private readonly design = inject(MDesign);
  private readonly destination = inject(Destination);
  private readonly destroyRef = inject(DestroyRef);
  private readonly edit = inject(OrderEdit);
  private readonly orders = inject(Orders);
  private readonly scanner = inject(BarcodeScanner);
  private readonly state = inject(StateService);
  protected isChecking = false;

  /** Scans the barcode of a shopping cart, and opens the checkout for it. */
  protected async open(): Promise<void> {
    const code = (await this.scanner.scan())?.trim();
    // The shopper has cancelled the scan, or an earlier barcode is still being checked.
    if (code === undefined || this.isChecking) return;
    this.isChecking = true;
    const isKnown = await quietly(this.isCartBarcode(code));
    // The checkout loads some data before it opens, so the button keeps showing that it is busy.
    if (isKnown && !this.destroyRef.destroyed && (await this.startStoreCart(code)))
      await quietly(this.state.go(...STORE_CHECKOUT));
    this.isChecking = false;
    if (isKnown === false && !this.destroyRef.destroyed) await this.offerRescan();
  }

  protected async close(): Promise<void> {
    const isSure = await this.design.confirm({
      title: 'Pick & Go',
      content: `${translate('Are you sure you want to stop the')}\n${translate('Pick & Go service', '?')}`,
      ok: 'STOP PICK & GO',
      cancel: 'CANCEL',
      clickOutsideToClose: false,
    });
    if (!isSure) return;
    this.orders.barcode = null;
    this.state.go('app.home');
  }

  /**
   * Switches from the shopper's own cart to a separate one for pick and go. Returns false if that has failed or the
   * shopper has left the screen meanwhile.
   */
  private async startStoreCart(code: string): Promise<boolean> {
    this.orders.barcode = code;
    try {
      // If an order of another branch is being edited, the app reloads for the shopper's own branch. It then opens the
      // checkout, because the barcode is stored.
      await this.destination.openAfter(STORE_CHECKOUT, () =>
        this.edit.switchToPickAndGoCart(() => !this.destroyRef.destroyed),
      );
    } catch {
      void this.design.alert(outageText());
      this.orders.barcode = null;
    }
    if (this.destroyRef.destroyed) this.orders.barcode = null;
    return !!this.orders.barcode;
  }

  private async isCartBarcode(code: string): Promise<boolean> {
    if (!code) return false;
    const url = `retailers/:rid/cartbarcodes/${encodeURIComponent(code)}`;
    const { barcode } = await this.api.request<{ barcode?: { barcode: string }[] }>({ url });
    // If the back end sends the barcode as a number, its leading zeros are missing.
    const [known, scanned] = [barcode?.[0]?.barcode, code].map(each => each?.replace(/^0+(?=\d+$)/, ''));
    return known === scanned;
  }

  private async offerRescan(): Promise<void> {
    const content = translate("Sorry. We couldn't find this cart barcode") + '.';
    const options = { clickOutsideToClose: false, escapeToClose: false };
    const isAgain = await this.design.confirm({ content, ok: 'Rescan', cancel: 'Cancel', ...options });
    if (isAgain) await this.open();
    else this.state.go('app.home');
  }
}
