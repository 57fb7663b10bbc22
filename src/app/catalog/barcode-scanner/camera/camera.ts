import { Component, ElementRef, NgZone, OnDestroy, afterNextRender, inject, viewChild } from '@angular/core';
import { OpenDialog } from '../../../frame/dialogs/open-dialog';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../../frame/filters/translate';
import { loadWithRetries } from '../../../frame/later';

/** Dialog with the camera's picture. Closes and returns the code as soon as there is a barcode in the picture. */
@Component({
  selector: 'qv-camera',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="'Scan barcode' | translate">
      <p>{{ 'Please point your camera at the barcode.' | translate }}</p>
      <div class="sight"><video #video muted playsinline></video></div>
    </qv-dialog>
  `,
  styleUrl: './camera.scss',
})
export class CameraDialog implements OnDestroy {
  private readonly dialog = inject(OpenDialog);
  private readonly zone = inject(NgZone);
  private readonly video = viewChild.required<ElementRef<HTMLVideoElement>>('video');
  private stream?: MediaStream;
  private isClosed = false;

  constructor() {
    afterNextRender(() => {
      const cancelWithError = (error: unknown) => this.zone.run(() => this.dialog.cancel(error));
      this.zone.runOutsideAngular(() => this.startScanning().catch(cancelWithError));
    });
  }

  private async startScanning(): Promise<void> {
    // Browsers don't offer `mediaDevices` without a secure connection.
    if (!navigator.mediaDevices) throw new DOMException('', 'NotFoundError');
    const [{ BrowserMultiFormatOneDReader }, { BarcodeFormat, DecodeHintType }] = await loadWithRetries(() =>
      Promise.all([import('@zxing/browser'), import('@zxing/library')]),
    );
    const { UPC_A, UPC_E, EAN_13, EAN_8 } = BarcodeFormat;
    const reader = new BrowserMultiFormatOneDReader(
      new Map([[DecodeHintType.POSSIBLE_FORMATS, [UPC_A, UPC_E, EAN_13, EAN_8]]]),
      { delayBetweenScanAttempts: 100 },
    );
    const video = { facingMode: 'environment', width: 640, height: 480 };
    this.stream = await navigator.mediaDevices.getUserMedia({ video });
    // The shopper may have closed the dialog while the browser asked for permission.
    if (this.isClosed) return this.stopCamera();
    await reader.decodeFromStream(this.stream, this.video().nativeElement, (result, _, controls) => {
      if (this.isClosed) return controls.stop();
      if (!result) return;
      controls.stop();
      this.zone.run(() => this.dialog.hide(result.getText()));
    });
  }

  ngOnDestroy(): void {
    this.isClosed = true;
    this.stopCamera();
  }

  private stopCamera(): void {
    for (const track of this.stream?.getTracks() ?? []) track.stop();
  }
}
