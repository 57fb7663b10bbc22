import { Injector, inject } from '@angular/core';
import { StateService, Transition, TransitionService } from '@uirouter/angular';
import { loadWithRetries } from '../../frame/later';
import { quietly } from '../../frame/quietly';

/** Adds a recipe's ingredients to the cart if the shop was opened with the URL parameter `addRecipeIngredients`. */
export function addIngredientsFromLink(): void {
  const [injector, state, transitions] = [inject(Injector), inject(StateService), inject(TransitionService)];
  const addAndClearParameter = async (recipeId?: string) => {
    if (recipeId == null) return;
    const { QvRecipeService } = await loadWithRetries(() => import('./qv-recipe-service'));
    await injector.get(QvRecipeService).initRecipeListener(recipeId);
    // If the shopper has opened another screen meanwhile, "back" can lead to the link's URL again. Removes the
    // parameter there, too, because a reload would add the ingredients again.
    transitions.onSuccess({}, transition => {
      if (transition.params()['addRecipeIngredients'] == null) return;
      void state.go('.', { addRecipeIngredients: null }, { location: 'replace' });
    });
  };
  const addFromFirstUrl = (transition: Transition) => {
    // If this fails, the parameter stays in the URL, so that a reload tries again.
    quietly(addAndClearParameter(transition.params()['addRecipeIngredients']));
  };
  transitions.onSuccess({}, addFromFirstUrl, { invokeLimit: 1 });
}
