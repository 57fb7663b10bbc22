import { Injectable } from '@angular/core';
import type { Category } from './category';

/** The category whose products show; a search may keep within it. */
@Injectable({ providedIn: 'root' })
export class CurrentCategory {
  category?: Category;
}
