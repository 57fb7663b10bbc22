import { Injector, inject } from '@angular/core';
import type { UrlParam } from '../../frame/dialogs/url-dialogs';
import { tryParseJson } from '../../frame/json';
import { insist } from '../../frame/later';
import type { Recipe } from './recipe';

export const isRecipeId = (text: string): boolean => /^\d+$/.test(text);

/** Whether a text is the id of a recipe, or a whole recipe as another site sends one. */
export const isValidRecipeQuery = (text: string): boolean =>
  isRecipeId(text) || typeof tryParseJson<unknown>(decoded(text), undefined) === 'object';

/** The recipe that the address names or holds. */
export async function recipeByAddress({ paramValue }: UrlParam): Promise<Recipe> {
  const injector = inject(Injector);
  const { QvRecipeService } = await insist(() => import('./qv-recipe-service'));
  const recipe = await injector.get(QvRecipeService).parseRecipeFromQuery(decoded(paramValue));
  if (!recipe) throw new Error('This is no recipe');
  return recipe;
}

/** Some sites encode the text twice. */
function decoded(text: string): string {
  if (!text.startsWith('%')) return text;
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
