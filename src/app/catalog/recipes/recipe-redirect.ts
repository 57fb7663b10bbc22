import { Component, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { QvDialogUrlManager } from '../../frame/dialogs/url-dialogs';
import { TranslatePipe } from '../../frame/filters/translate';
import { quietly } from '../../frame/quietly';
import { createScreenReplacer } from '../../frame/routing/giving-way';

const MOMENT = 500;

/** Opens the home screen and then the recipe's dialog, because recipes have no screen of their own. */
@Component({
  selector: 'qv-recipe-redirect',
  imports: [TranslatePipe],
  template: `
    <p class="empty">{{ 'Redirecting...' | translate }}</p>
  `,
})
export class RecipeRedirect {
  private readonly urlDialogs = inject(QvDialogUrlManager);

  constructor() {
    const [state, goHome] = [inject(StateService), createScreenReplacer('app.home')];
    const recipe: string = state.params['id'];
    setTimeout(async () => {
      await goHome();
      setTimeout(() => state.is('app.home') && quietly(this.goToRecipeDialog(Number(recipe))), MOMENT);
    }, MOMENT);
  }

  private goToRecipeDialog(recipe: number): Promise<unknown> {
    return this.urlDialogs.setDialogParams({ recipe });
  }
}
