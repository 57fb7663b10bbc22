import { Injectable, Injector, inject } from '@angular/core';
import { outageText } from '../../frame/api/outage';
import { Config } from '../../frame/config/config';
import { type CameraPermissionPopup, Retailer } from '../../frame/config/retailer';
import { DialogAvailability } from '../../frame/dialogs/dialog-availability';
import { MDesign } from '../../frame/dialogs/m-design';
import { translate } from '../../frame/filters/translate';
import { loadWithRetries } from '../../frame/later';
import { quietly } from '../../frame/quietly';
import { Root } from '../../frame/root';
import type { NativeShell } from '../../frame/shell/native-shell';
import { NativeShellService } from '../../frame/shell/native-shell-service';

/** Texts of the dialog that asks for access to the camera, unless the retailer has texts of its own. */
const TEXTS: Record<keyof CameraPermissionPopup, string> = {
  title: 'Camera access required',
  text: 'To scan products and add them to your cart, please allow camera permission.',
  allowButtonText: 'ALLOW',
  notAllowButtonText: "DON'T ALLOW",
};

/** Reads a barcode with the phone app's scanner or, if there is none, with the camera in a dialog. */
@Injectable({ providedIn: 'root' })
export class BarcodeScanner {
  private readonly availability = inject(DialogAvailability);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly injector = inject(Injector);
  private readonly native = inject(NativeShellService);
  private readonly retailer = inject(Retailer);
  private readonly root = inject(Root);
  private scanning?: Promise<string | undefined>;

  /**
   * Returns the code, or undefined if the shopper cancels or the scan fails. A failure is also explained in a dialog.
   * While a scan is in progress, further calls return its result.
   */
  scan(): Promise<string | undefined> {
    return (this.scanning ??= this.scanOrExplain().finally(() => (this.scanning = undefined)));
  }

  private async scanOrExplain(): Promise<string | undefined> {
    const shell = this.native.shell && (await this.native.ready);
    try {
      return await (shell?.barcodeScanner ? this.scanNatively(shell.barcodeScanner) : this.scanInPage());
    } catch (reason) {
      await this.showScanFailure(reason, shell);
      return undefined;
    }
  }

  private async scanNatively(scanner: NonNullable<NativeShell['barcodeScanner']>): Promise<string> {
    // Makes the app ignore the phone's back button, because the open scanner reacts to it.
    const before = this.root.preventHistoryBack;
    this.root.preventHistoryBack = true;
    try {
      await this.availability.requestDialog('CAMERA');
      return await scanner.scan({
        text_title: translate('Scan barcode'),
        text_instructions: translate('Please point your camera at the barcode.'),
        drawSight: true,
      });
    } finally {
      this.root.preventHistoryBack = before;
    }
  }

  private async scanInPage(): Promise<string> {
    const { WebBarcodeScanner } = await loadWithRetries(() => import('./web-barcode-scanner'));
    return this.injector.get(WebBarcodeScanner).scan();
  }

  private async showScanFailure(reason: unknown, shell?: NativeShell): Promise<void> {
    const { name, message, cancelled } = Object(reason) as Partial<Error & { cancelled: boolean }>;
    if (reason === 'cancelled' || cancelled) return;
    if (reason === 'notHasPermission' || name === 'NotAllowedError') return this.showCameraPermissionDialog(shell);
    const cause = name === 'NotFoundError' ? translate('No camera found') : (message ?? String(reason));
    // If the scanner's code failed to load, the message isn't meant for shoppers. Shows a general text instead.
    if (name === 'TypeError' || !cause) return this.design.alert(outageText());
    await this.design.alert({ content: translate('Scanning failed: ') + cause });
  }

  private async showCameraPermissionDialog(shell?: NativeShell): Promise<void> {
    const own = await quietly(this.retailer.getCameraPermissionPopupSettings());
    const { culture } = this.config.language;
    const text = (name: keyof CameraPermissionPopup) =>
      own?.CameraPermissionPopup?.[name]?.[culture] || translate(TEXTS[name]);
    const [title, content] = [text('title'), text('text')];
    // In a browser, shows only an alert, because just the phone app can open the settings in which the camera is
    // allowed.
    if (!shell?.permissions) return this.design.alert({ title, content });
    const [ok, cancel] = [text('allowButtonText'), text('notAllowButtonText')];
    const question = { title, content, ok, cancel, focusOnOpen: false, clickOutsideToClose: false };
    if (await this.design.confirm(question)) shell.permissions.openSettings();
  }
}
