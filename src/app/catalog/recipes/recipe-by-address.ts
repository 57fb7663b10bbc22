import { Injector, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Loading } from '../../frame/api/loading';
import { MDesign } from '../../frame/dialogs/m-design';
import { getOrOfferRetry } from '../../frame/dialogs/offer-retry';
import type { UrlParam } from '../../frame/dialogs/url-dialogs';
import { tryParseJson } from '../../frame/json';
import { loadWithRetries } from '../../frame/later';
import type { Recipe } from './recipe';

export const isRecipeId = (text: string): boolean => /^\d+$/.test(text);

/** Whether the text is a recipe's id or JSON, which other sites use to send a whole recipe. */
export const isValidRecipeQuery = (text: string): boolean =>
  isRecipeId(text) || typeof tryParseJson<unknown>(decodeTwiceEncoded(text), undefined) === 'object';

/** Returns the recipe whose id or JSON the URL contains. */
export async function loadRecipeFromUrl({ paramName, paramValue }: UrlParam): Promise<Recipe> {
  const [design, injector, state] = [inject(MDesign), inject(Injector), inject(StateService)];
  const loading = inject(Loading);
  const isStillInUrl = () => String(state.params[paramName]) === paramValue;
  const { QvRecipeService } = await loadWithRetries(() => import('./qv-recipe-service'));
  const recipes = injector.get(QvRecipeService);
  const loadRecipe = () =>
    recipes
      .parseRecipeFromQuery(decodeTwiceEncoded(paramValue), { ownLoading: true })
      .finally(loading.showLoading(null));
  const recipe = await getOrOfferRetry(design, isStillInUrl, loadRecipe);
  if (!recipe) throw new Error('This is no recipe');
  return recipe;
}

/** Decodes a text that is still encoded, because some sites encode it twice. */
function decodeTwiceEncoded(text: string): string {
  if (!text.startsWith('%')) return text;
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
