import { Component, computed, input, viewChild } from '@angular/core';
import { VIEWER_SETTINGS, ViewerSettings } from './settings';
import { View360, ZoomHook } from './view-360';

/**
 * The 360° viewer with the settings for a product's pictures. They show the product from all sides, but not from above
 * or below, and can be enlarged up to nine times.
 */
@Component({
  selector: 'qv-360',
  imports: [View360],
  template: `
    @for (each of [settings()]; track each) {
      <view-360 [config]="each" [navigation]="buttons()" [minZoomIn]="zoomIn()" [maxZoomOut]="zoomOut()" />
    }
  `,
  styles: ':host { position: relative; display: block; height: 100%; }',
})
export class Qv360 {
  readonly pattern = input<string>();
  readonly imagesDirectory = input.required<string>();
  readonly numberOfImages = input<number>();
  /** The lowest number in the file names of the pictures. */
  readonly initialImageIndex = input<number>();
  readonly zoomButtons = input(true);
  readonly clickableArea = input(true);
  readonly enableZoomOut = input(false);
  readonly zoomIn = input<ZoomHook>();
  readonly zoomOut = input<ZoomHook>();
  private readonly viewer = viewChild(View360);

  /** If these settings change, the template creates a new viewer. */
  protected readonly settings = computed<Partial<ViewerSettings>>(() => {
    const count = Math.floor(Number(this.numberOfImages()));
    return {
      mode: 'responsive-fit',
      // Shows the whole product on wide screens, too.
      fitmode: 'fit',
      imagesDirectory: this.imagesDirectory(),
      imagesPattern: this.pattern() || VIEWER_SETTINGS.imagesPattern,
      columns: count > 0 ? count : VIEWER_SETTINGS.columns,
      imagesNumbering: this.initialImageIndex() ?? 0,
      zoomMultipliers: [1, 3, 6, 9],
      opositeDirection: true,
    };
  });

  protected readonly buttons = computed(() => ({
    btnMargin: 14,
    showTool: false,
    showClose: false,
    showPlay: false,
    showPause: false,
    showFullscreen: false,
    showZoom: this.zoomButtons(),
    zoomOutEnabled: this.enableZoomOut(),
    clickableArea: this.clickableArea(),
    autoPan: true,
  }));

  resetZoom(): void {
    this.viewer()?.resetZoom();
  }
}
