import { Component, OnInit, input, signal } from '@angular/core';

/** A text as a barcode. It is drawn once. */
@Component({
  selector: 'qv-barcode',
  template: `
    @if (picture(); as picture) {
      <img id="barcode" [src]="picture" [alt]="text()" />
    }
  `,
})
export class QvBarcode implements OnInit {
  readonly text = input.required<string>();
  readonly format = input('CODE128');
  readonly height = input(60);
  readonly width = input(1.5);
  protected readonly picture = signal('');

  async ngOnInit(): Promise<void> {
    const { default: draw } = await import('jsbarcode');
    const canvas = document.createElement('canvas');
    draw(canvas, this.text(), { format: this.format(), height: this.height(), width: this.width() });
    this.picture.set(canvas.toDataURL());
  }
}
