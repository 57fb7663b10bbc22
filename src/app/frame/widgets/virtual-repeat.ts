import { ScrollingModule } from '@angular/cdk/scrolling';
import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  ElementRef,
  TemplateRef,
  afterEveryRender,
  contentChild,
  inject,
  input,
  signal,
} from '@angular/core';

/**
 * A scrolling list that draws only the visible rows, and three above and below them. All rows need the same height:
 *
 * <qv-virtual-repeat [items]="lines"><ng-template let-line><div class="row">...</div></ng-template></qv-virtual-repeat>
 *
 * No screen uses this component: `NearRows` shows long lists.
 */
@Component({
  selector: 'qv-virtual-repeat',
  imports: [NgTemplateOutlet, ScrollingModule],
  template: `
    <cdk-virtual-scroll-viewport [itemSize]="height()" [minBufferPx]="3 * height()" [maxBufferPx]="3 * height()">
      <div class="row" *cdkVirtualFor="let item of items(); let index = index">
        <ng-container [ngTemplateOutlet]="template()" [ngTemplateOutletContext]="{ $implicit: item, index }" />
      </div>
    </cdk-virtual-scroll-viewport>
  `,
  styles: `
    :host,
    cdk-virtual-scroll-viewport {
      display: block;
      height: 100%;
    }

    /* Includes the margins of the content in the row's height. */
    .row {
      display: flow-root;
    }
  `,
})
export class QvVirtualRepeat<T> {
  readonly items = input.required<readonly T[]>();
  protected readonly template = contentChild.required<TemplateRef<{ $implicit: T; index: number }>>(TemplateRef);
  /** The height of the rows. This is a guess until the first row has been drawn and measured. */
  protected readonly height = signal(48);

  constructor() {
    const list = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    afterEveryRender({
      read: () => this.height.update(height => list.querySelector<HTMLElement>('.row')?.offsetHeight || height),
    });
  }
}
