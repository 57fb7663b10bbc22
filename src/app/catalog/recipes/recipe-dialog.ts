import { Injectable, inject } from '@angular/core';
import { QvDialogUrlManager } from '../../frame/dialogs/url-dialogs';

/** Opens the dialog of a recipe. */
@Injectable({ providedIn: 'root' })
export class RecipeDialog {
  private readonly urlDialogs = inject(QvDialogUrlManager);

  goToRecipeDialog(recipe: number): Promise<unknown> {
    return this.urlDialogs.setDialogParams({ recipe });
  }
}
