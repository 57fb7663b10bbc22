import { Component, OnInit, input, signal } from '@angular/core';
import { loadWithRetries } from '../later';

/** Shows a text as a barcode. If the text changes later, the barcode stays as it is. */
@Component({
  selector: 'qv-barcode',
  template: `
    @if (picture(); as picture) {
      <img [id]="elementId()" [srcset]="picture + ' 2x'" [alt]="text()" />
    }
  `,
})
export class QvBarcode implements OnInit {
  readonly text = input.required<string>();
  readonly format = input('CODE128');
  readonly height = input(60);
  readonly width = input(1.5);
  readonly elementId = input('barcode');
  /** Whether to draw only the bars, all of the same length, without the text below them. */
  readonly isPlain = input(false);
  protected readonly picture = signal('');

  async ngOnInit(): Promise<void> {
    const { default: draw } = await loadWithRetries(() => import('jsbarcode'));
    const canvas = document.createElement('canvas');
    // Drawn at twice the visible size, so that scanners find sharp edges.
    draw(canvas, this.text(), {
      format: this.format(),
      height: 2 * this.height(),
      width: 2 * this.width(),
      fontSize: 40,
      margin: 20,
      displayValue: !this.isPlain(),
      flat: this.isPlain(),
    });
    this.picture.set(canvas.toDataURL());
  }
}
