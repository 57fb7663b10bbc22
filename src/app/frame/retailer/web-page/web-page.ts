import { Component, input } from '@angular/core';
import { ImagePipe } from '../../filters/image';
import { TrustHtmlPipe } from '../../filters/trust-html';

interface Block {
  /** 1 a text, 2 a picture, 3 markup. */
  type: number;
  /** Markup, or the picture's address. */
  value?: string;
  backgroundColor?: string;
  /** Pixels around it. */
  spacing?: number;
}

/** A page that the retailer has composed of blocks. */
@Component({
  selector: 'qv-web-page',
  imports: [ImagePipe, TrustHtmlPipe],
  template: `
    @for (block of webPage().components; track $index) {
      <div [style.background-color]="block.backgroundColor" [style.margin.px]="block.spacing">
        @if (block.type === 2) {
          <img alt="" [src]="block.value | image" />
        } @else {
          <div class="markup" dir="auto" [innerHTML]="block.value | trustHtml"></div>
        }
      </div>
    }
  `,
  styles: `
    :host {
      display: flow-root;
      max-width: 720px;
      min-height: 100%;
      margin: auto;
      background: var(--surface);
    }
  `,
})
export class WebPageCtrl {
  readonly webPage = input.required<{ components: Block[] }>();
}
