import { Component, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { TranslatePipe } from '../../frame/filters/translate';
import { quietly } from '../../frame/quietly';
import { givingWayTo } from '../../frame/routing/giving-way';
import { RecipeDialog } from './recipe-dialog';

const MOMENT = 500;

/** A recipe has no screen of its own: its address leads home, where its dialog opens. */
@Component({
  selector: 'qv-recipe-redirect',
  imports: [TranslatePipe],
  template: `
    <p class="empty">{{ 'Redirecting...' | translate }}</p>
  `,
})
export class RecipeRedirect {
  constructor() {
    const [dialog, state, goHome] = [inject(RecipeDialog), inject(StateService), givingWayTo('app.home')];
    const recipe: string = state.params['id'];
    setTimeout(async () => {
      await goHome();
      setTimeout(() => state.is('app.home') && quietly(dialog.goToRecipeDialog(Number(recipe))), MOMENT);
    }, MOMENT);
  }
}
