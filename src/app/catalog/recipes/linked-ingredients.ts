import { Injector, inject } from '@angular/core';
import { Transition, TransitionService } from '@uirouter/angular';

/** Puts a recipe's ingredients into the cart when the link that opened the shop asks for them. */
export function addLinkedIngredients(): void {
  const injector = inject(Injector);
  const follow = async (recipeId?: string) => {
    if (recipeId == null) return;
    const { QvRecipeService } = await import('./qv-recipe-service');
    await injector.get(QvRecipeService).initRecipeListener(recipeId);
  };
  const start = (transition: Transition) => {
    // What fails has been said, and stays in the address.
    follow(transition.params()['addRecipeIngredients']).catch(() => undefined);
  };
  inject(TransitionService).onSuccess({}, start, { invokeLimit: 1 });
}
