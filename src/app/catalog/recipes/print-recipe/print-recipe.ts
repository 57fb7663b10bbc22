import { Component, ViewEncapsulation, inject, input } from '@angular/core';
import { Config } from '../../../frame/config/config';
import { CONTENT_HOST } from '../../../frame/content-host';
import { FILTERS } from '../../../frame/filters/filters';
import type { Recipe } from '../recipe';
import { RecipeText } from '../recipe-text';

/** The recipe's own styles. They don't rely on the shop's style sheets, which the window for printing doesn't have. */
export const STYLE = `
  .recipe-page { background: #fff; color: #000; font: 16px / 1.5 serif; }
  .recipe-page header { display: flex; gap: 4%; align-items: center; margin: 16px 0; }
  .recipe-page header div { width: 46%; }
  .recipe-page .dish { width: 38%; max-height: 9cm; object-fit: cover; }
  .recipe-page .clock { display: inline; width: 18px; height: 18px; vertical-align: -3px; }
  .recipe-page .shop { font-size: 14px; }
  .recipe-page h1 { margin: 0 0 8px; font-size: 30px; font-weight: 400; line-height: 1.2; }
  .recipe-page h3 { margin: 24px 0 8px; font-size: 18px; text-transform: uppercase; }
  .recipe-page h4 { margin: 12px 0 4px; font-size: 16px; }
  .recipe-page p { margin: 0; }
  .recipe-page ul { margin: 0; padding: 0; list-style: none; }
  .recipe-page ol { margin: 0; padding: 0; padding-inline-start: 1.5em; list-style: decimal; }
  .recipe-page li { margin-block-end: 4px; break-inside: avoid; }
  @media screen { .recipe-page { padding: 3em; } }
  @media print { @page { margin: 0; } .recipe-page { margin: 0.5cm; } }
`;

/** A recipe as it is printed or saved as a picture. */
@Component({
  selector: 'qv-print-recipe',
  imports: [FILTERS, RecipeText],
  templateUrl: './print-recipe.html',
  styles: STYLE,
  encapsulation: ViewEncapsulation.None,
  host: { class: 'recipe-page', style: 'display: block', '[dir]': 'config.language.direction' },
})
export class PrintRecipe {
  protected readonly config = inject(Config);
  protected readonly clock = `${CONTENT_HOST}/global/frontend-icons/clock.png`;
  readonly recipe = input.required<Recipe>();
}
