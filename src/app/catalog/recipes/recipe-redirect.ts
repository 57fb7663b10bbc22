import { Component, DestroyRef, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { TranslatePipe } from '../../frame/filters/translate';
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
    const [dialog, state] = [inject(RecipeDialog), inject(StateService)];
    const recipe: string = state.params['id'];
    const timer = setTimeout(async () => {
      await state.go('app.home', {}, { location: 'replace' });
      setTimeout(() => state.is('app.home') && dialog.goToRecipeDialog(Number(recipe)).catch(() => undefined), MOMENT);
    }, MOMENT);
    inject(DestroyRef).onDestroy(() => clearTimeout(timer));
  }
}
