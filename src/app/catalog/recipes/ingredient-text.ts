import { Pipe, PipeTransform } from '@angular/core';
import { name } from '../../frame/filters/name';
import type { Ingredient } from './recipe';

/** Id of the unit for ingredients that are counted, such as eggs. Its name isn't shown. */
const PIECES = 8;

/** Returns an ingredient with its quantity and unit, such as "1 1/2 tsp sweet paprika". */
export function ingredientText(ingredient: Ingredient): string {
  const { wholeNumber, numerator, denominator, unitOfMeasureId, unitOfMeasureNames } = ingredient;
  const part = numerator && `${numerator}/${denominator}`;
  // Isolates the two numbers, so that they keep their order in a right-to-left text.
  const amount = wholeNumber && part ? `\u2066${wholeNumber} ${part}\u2069` : wholeNumber || part;
  const unit = unitOfMeasureId === PIECES ? '' : name(unitOfMeasureNames);
  return [amount, unit, ingredient.name].filter(Boolean).join(' ');
}

@Pipe({ name: 'ingredientText', pure: false })
export class IngredientTextPipe implements PipeTransform {
  readonly transform = ingredientText;
}

/** Sorts a recipe's ingredients or steps by their `sort` numbers. */
@Pipe({ name: 'inOrder' })
export class InOrderPipe implements PipeTransform {
  transform<T extends { sort?: number }>(entries: readonly T[] = []): T[] {
    return [...entries].sort((a, b) => (a.sort ?? 0) - (b.sort ?? 0));
  }
}
