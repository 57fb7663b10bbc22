import { Component, TemplateRef, contentChild, input } from '@angular/core';

/**
 * Equal columns of which some cells are twice as wide, so that the last row has no gap:
 *
 *     <qv-items-grid [items]="links" [itemWidth]="140"><ng-template let-link let-index="index">...</ng-template></qv-items-grid>
 */
@Component({ selector: 'qv-items-grid', template: '' })
export class QvItemsGrid<T> {
  readonly items = input.required<readonly T[]>();
  /** In pixels. */
  readonly itemWidth = input.required<number>();
  protected readonly template = contentChild.required<TemplateRef<{ $implicit: T; index: number }>>(TemplateRef);
}
