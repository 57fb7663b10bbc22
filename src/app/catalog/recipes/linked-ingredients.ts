import { Injector, inject } from '@angular/core';
import { StateService, Transition, TransitionService } from '@uirouter/angular';
import { insist } from '../../frame/later';
import { quietly } from '../../frame/quietly';

/** Puts a recipe's ingredients into the cart when the link that opened the shop asks for them. */
export function addLinkedIngredients(): void {
  const [injector, state, transitions] = [inject(Injector), inject(StateService), inject(TransitionService)];
  const follow = async (recipeId?: string) => {
    if (recipeId == null) return;
    const { QvRecipeService } = await insist(() => import('./qv-recipe-service'));
    await injector.get(QvRecipeService).initRecipeListener(recipeId);
    // Who had moved on meanwhile comes back to the link: a reload there mustn't add them again.
    transitions.onSuccess({}, transition => {
      if (transition.params()['addRecipeIngredients'] == null) return;
      void state.go('.', { addRecipeIngredients: null }, { location: 'replace' });
    });
  };
  const start = (transition: Transition) => {
    // What fails has been said, and stays in the address.
    quietly(follow(transition.params()['addRecipeIngredients']));
  };
  transitions.onSuccess({}, start, { invokeLimit: 1 });
}
