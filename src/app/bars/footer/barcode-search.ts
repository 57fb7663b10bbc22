import { Injectable, inject } from '@angular/core';
import type { Product } from '../../product/product';
import { ProductDialog } from '../../product/product-dialog';
import { BarcodeScanner } from '../../catalog/barcode-scanner/barcode-scanner';
import { Api } from '../../frame/api/api';
import { MDesign } from '../../frame/dialogs/m-design';
import { setLiveAlert } from '../../frame/live-alert';
import { quietly } from '../../frame/quietly';
import { wait } from '../../frame/wait';

/** Opens the product whose barcode the shopper scans. */
@Injectable({ providedIn: 'root' })
export class BarcodeSearch {
  private readonly api = inject(Api);
  private readonly mDesign = inject(MDesign);
  private readonly productDialog = inject(ProductDialog);
  private readonly scanner = inject(BarcodeScanner);
  private isScanning = false;

  async scanBarcode(): Promise<void> {
    if (this.isScanning) return;
    this.isScanning = true;
    // The shopper has already been told about a failure.
    await quietly(this.scanAndOpen());
    this.isScanning = false;
  }

  private async scanAndOpen(): Promise<void> {
    setLiveAlert('Camera opened', undefined, true);
    // Gives a screen reader time to read this out.
    await wait(650);
    const barcode = await this.scanner.scan();
    if (!barcode) return;
    const filters = {
      must: {
        exists: ['family.id', 'family.categoriesPaths.id', 'branch.regularPrice'],
        term: { 'branch.isActive': true, 'branch.isVisible': true },
      },
      mustNot: { term: { 'branch.regularPrice': 0 } },
    };
    const { products } = await this.api.request<{ products?: Product[] }>({
      url: '/v2/retailers/:rid/branches/:bid/products',
      params: { size: 1, from: 0, minScore: 0, barcode, filters },
    });
    if (products?.length) quietly(this.productDialog.goToProductDialog(products[0]));
    else await this.mDesign.alert("Sorry. We couldn't find this product");
  }
}
