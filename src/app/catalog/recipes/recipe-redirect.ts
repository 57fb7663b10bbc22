import { Component, DestroyRef, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { MDesign } from '../../frame/dialogs/m-design';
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
    const [design, dialog, state] = [inject(MDesign), inject(RecipeDialog), inject(StateService)];
    const destroyRef = inject(DestroyRef);
    const recipe: string = state.params['id'];
    setTimeout(async () => {
      await design.allClosed();
      if (destroyRef.destroyed) return;
      await state.go('app.home', {}, { location: 'replace' });
      setTimeout(() => state.is('app.home') && dialog.goToRecipeDialog(Number(recipe)).catch(() => undefined), MOMENT);
    }, MOMENT);
  }
}
