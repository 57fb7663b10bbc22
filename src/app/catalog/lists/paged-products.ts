import { Component, input } from '@angular/core';
import type { CategoriesType } from '../../product/enums';
import { PagesEnd } from './pages-end/pages-end';
import { ProductList } from './product-list/product-list';
import type { ProductPages } from './product-pages';
import type { ToolBar } from '../filters/tool-bar/tool-bar';

/** Shows products that are loaded page by page: placeholders at first, then tiles, or a message if there are none. */
@Component({
  selector: 'paged-products',
  imports: [PagesEnd, ProductList],
  styles: ':host { display: block; }',
  template: `
    <product-list
      [products]="pages().items"
      [isLoading]="pages().loading"
      [byFamily]="byFamily()"
      [categoryType]="categoryType()"
      [boostProductTags]="boostProductTags()"
      [source]="source()"
    />
    <pages-end [pages]="pages()" [toolBar]="toolBar()" nothing="We couldn't find any products" />
  `,
})
export class PagedProducts {
  readonly pages = input.required<ProductPages>();
  readonly toolBar = input<ToolBar>();
  readonly byFamily = input(false);
  readonly categoryType = input<CategoriesType>();
  readonly boostProductTags = input<readonly number[]>();
  readonly source = input.required<string>();
}
