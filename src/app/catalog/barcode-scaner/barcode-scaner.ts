import { Injectable, inject } from '@angular/core';
import { translate } from '../../frame/filters/translate';
import { NativeShellService } from '../../frame/shell/native-shell-service';

/** Reads a barcode with the camera. */
@Injectable({ providedIn: 'root' })
export class BarcodeScaner {
  private readonly native = inject(NativeShellService);

  /** The code; nothing when the shopper cancels. */
  async scan(): Promise<string | undefined> {
    if (!this.native.shell) return undefined;
    const shell = await this.native.ready;
    const options = {
      text_title: translate('Scan barcode'),
      text_instructions: translate('Please point your camera at the barcode.'),
      drawSight: true,
    };
    return shell.barcodeScanner?.scan(options).catch(() => undefined);
  }
}
