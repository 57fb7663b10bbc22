import { Injector, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Loading } from '../../frame/api/loading';
import { MDesign } from '../../frame/dialogs/m-design';
import { withRetries } from '../../frame/dialogs/offer-retry';
import type { UrlParam } from '../../frame/dialogs/url-dialogs';
import { tryParseJson } from '../../frame/json';
import { insist } from '../../frame/later';
import type { Recipe } from './recipe';

export const isRecipeId = (text: string): boolean => /^\d+$/.test(text);

/** Whether the text is a recipe's id or JSON, which other sites use to send a whole recipe. */
export const isValidRecipeQuery = (text: string): boolean =>
  isRecipeId(text) || typeof tryParseJson<unknown>(decoded(text), undefined) === 'object';

/** Returns the recipe whose id or JSON the URL contains. */
export async function recipeByAddress({ paramName, paramValue }: UrlParam): Promise<Recipe> {
  const [design, injector, state] = [inject(MDesign), inject(Injector), inject(StateService)];
  const loading = inject(Loading);
  const isWanted = () => String(state.params[paramName]) === paramValue;
  const { QvRecipeService } = await insist(() => import('./qv-recipe-service'));
  const recipes = injector.get(QvRecipeService);
  const get = () =>
    recipes.parseRecipeFromQuery(decoded(paramValue), { ownLoading: true }).finally(loading.raise(null));
  const recipe = await withRetries(design, isWanted, get);
  if (!recipe) throw new Error('This is no recipe');
  return recipe;
}

/** Decodes the text once more, because some sites encode it twice. */
function decoded(text: string): string {
  if (!text.startsWith('%')) return text;
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
