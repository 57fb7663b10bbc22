import { Pipe, PipeTransform } from '@angular/core';
import { name } from '../../frame/filters/name';
import type { Ingredient } from './recipe';

/** The unit of what is counted by itself, such as eggs. */
const PIECES = 8;

/** An ingredient as a cook writes it, such as "1 1/2 tsp sweet paprika". */
export function ingredientText(ingredient: Ingredient): string {
  const { wholeNumber, numerator, denominator, unitOfMeasureId, unitOfMeasureNames } = ingredient;
  const part = numerator && `${numerator}/${denominator}`;
  // Both numbers keep their order between words that run from right to left.
  const amount = wholeNumber && part ? `\u2066${wholeNumber} ${part}\u2069` : wholeNumber || part;
  const unit = unitOfMeasureId === PIECES ? '' : name(unitOfMeasureNames);
  return [amount, unit, ingredient.name].filter(Boolean).join(' ');
}

@Pipe({ name: 'ingredientText', pure: false })
export class IngredientTextPipe implements PipeTransform {
  readonly transform = ingredientText;
}

/** In the recipe's own order. */
@Pipe({ name: 'inOrder' })
export class InOrderPipe implements PipeTransform {
  transform<T extends { sort?: number }>(entries: readonly T[] = []): T[] {
    return [...entries].sort((a, b) => (a.sort ?? 0) - (b.sort ?? 0));
  }
}
