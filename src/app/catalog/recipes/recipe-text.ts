import { Component, input } from '@angular/core';
import { FILTERS } from '../../frame/filters/filters';
import { InOrderPipe, IngredientTextPipe } from './ingredient-text';
import type { Recipe } from './recipe';

/** A recipe's ingredients and directions. The recipe's dialog and its printed page each add their own styles. */
@Component({
  selector: 'recipe-text',
  imports: [FILTERS, InOrderPipe, IngredientTextPipe],
  template: `
    @let groups = recipe().groups;
    <h3>{{ 'Ingredients' | translate }}</h3>
    @for (group of groups; track $index) {
      @if (groups.length > 1 && group.name) {
        <h4>{{ group.name }}</h4>
      }
      <ul>
        @for (ingredient of group.ingredients | inOrder; track $index) {
          <li>
            <bdi>{{ ingredient | ingredientText }}</bdi>
          </li>
        }
      </ul>
    }
    <h3>{{ 'Directions' | translate }}</h3>
    @for (group of groups; track $index) {
      @if (groups.length > 1 && group.name) {
        <h4>{{ group.name }}</h4>
      }
      <ol>
        @for (step of group.steps | inOrder; track $index) {
          <li>
            <bdi>{{ step.description }}</bdi>
          </li>
        }
      </ol>
    }
  `,
})
export class RecipeText {
  readonly recipe = input.required<Recipe>();
}
