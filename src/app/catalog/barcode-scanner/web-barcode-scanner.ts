import { Injectable, inject } from '@angular/core';
import { LocationChange, MDesign } from '../../frame/dialogs/m-design';

/** Reads a barcode with the browser's camera. */
@Injectable({ providedIn: 'root' })
export class WebBarcodeScanner {
  private readonly design = inject(MDesign);

  /**
   * Returns the code. Rejects with `{ cancelled: true }` if the shopper closes the camera, or with the camera's error.
   */
  async scan(): Promise<string> {
    const load = () => import('./camera/camera').then(m => m.CameraDialog);
    try {
      return await this.design.dialog({ load, multiple: true, fullscreen: true });
    } catch (reason) {
      throw reason && !(reason instanceof LocationChange) ? reason : { cancelled: true };
    }
  }
}
