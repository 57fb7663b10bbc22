import { Injectable } from '@angular/core';
import type { Category } from './category';

/** The category whose products are on the screen. The header's search also offers to search within this category. */
@Injectable({ providedIn: 'root' })
export class CurrentCategory {
  category?: Category;
}
