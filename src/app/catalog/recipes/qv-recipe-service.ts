import { Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import Fraction from 'fraction.js';
import { Cart } from '../../cart/cart';
import { SOURCES } from '../../cart/enums';
import { quantityInterval } from '../../cart/line';
import { Api } from '../../frame/api/api';
import type { ApiOptions } from '../../frame/api/types';
import { Events } from '../../frame/events';
import type { ProductPage } from '../lists/search-params';
import { Ingredient, IngredientProduct, Recipe, readOutsideRecipe } from './recipe';
import { isRecipeId } from './recipe-by-address';

const BRANCH = '/v2/retailers/:rid/branches/:bid';

/** Loads recipes and adds their products to the cart. */
@Injectable({ providedIn: 'root' })
export class QvRecipeService {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly events = inject(Events);
  private readonly state = inject(StateService);

  /**
   * Returns the shop's recipe if `value` is an id, or the recipe that another site has sent as JSON in `value`. Returns
   * undefined if the response or the JSON isn't a recipe.
   */
  async parseRecipeFromQuery(value: string, options?: ApiOptions): Promise<Recipe | undefined> {
    if (isRecipeId(value)) {
      const url = `${BRANCH}/bumpers/recipes/${Number(value)}`;
      const recipe = await this.api.request<Recipe>({ url }, options);
      return Array.isArray(recipe?.groups) ? recipe : undefined;
    }
    const recipe = readOutsideRecipe(value);
    if (recipe) await this.loadProductsByBarcode(recipe, options);
    return recipe;
  }

  private async loadProductsByBarcode(recipe: Recipe, options?: ApiOptions): Promise<void> {
    const ingredients = recipe.groups.flatMap(group => group.ingredients);
    const barcodesOf = ({ productsFilters = [] }: Ingredient) => productsFilters.map(({ barcode }) => barcode);
    const barcodes = [...new Set(ingredients.flatMap(barcodesOf))];
    if (!barcodes.length) return;
    const params = { size: barcodes.length, filters: { must: { term: { barcode: barcodes } } } };
    const { products = [] } = await this.api.request<ProductPage>({ url: `${BRANCH}/products`, params }, options);
    for (const ingredient of ingredients) {
      const own = barcodesOf(ingredient);
      ingredient.products = products
        .filter(({ barcode }) => own.includes(String(barcode)))
        .map(product => ({ product }));
    }
  }

  /**
   * Splits the ingredient's quantity into a whole number and a fraction, such as 2 1/2. Also sets the quantity in which
   * each product for the ingredient goes into the cart.
   */
  fixIngredientQuantity(ingredient: Ingredient): void {
    const { quantity = 0, conversionCount, products = [] } = ingredient;
    // Recipes contain 0.33 for a third, so the fraction only has to be close to the quantity.
    const { n, d } = new Fraction(quantity).simplify(0.005);
    ingredient.wholeNumber = Number(n / d);
    const rest = Number(n % d);
    Object.assign(ingredient, rest ? { numerator: rest, denominator: Number(d) } : {});
    for (const entry of products) {
      const { soldBy } = this.cart.getProduct(entry.product);
      Object.assign(entry, { conversionCount, quantity: quantityInterval(entry, soldBy) });
    }
  }

  /** Adds the quantity to the product's line in the cart, or adds a line if there is none. */
  async addIngredientProductToCart({ product, quantity = 1 }: IngredientProduct): Promise<void> {
    const { singleLine: line, soldBy } = this.cart.getProduct(product);
    if (line && !line.removed) {
      line.quantity += quantity;
      this.cart.quantityChanged(line);
    } else await this.cart.addLine({ product, quantity, source: SOURCES.RECIPE }, soldBy);
  }

  /** Adds the first product of each of the recipe's ingredients to the cart. */
  async addIngredientsToCartByRecipeId(recipeId: string): Promise<void> {
    if (!isRecipeId(recipeId)) return;
    const recipe = await this.parseRecipeFromQuery(recipeId);
    for (const ingredient of recipe?.groups.flatMap(({ ingredients = [] }) => ingredients) ?? []) {
      this.fixIngredientQuantity(ingredient);
      const [first] = ingredient.products ?? [];
      if (first?.quantity) await this.addIngredientProductToCart(first);
    }
  }

  /**
   * Adds the ingredients that a link asks for. If the cart is being loaded, waits for that, so that the ingredients go
   * into the shopper's existing cart. If the recipe can't be loaded, the link's parameter stays in the URL, and a
   * reload tries again.
   */
  async initRecipeListener(recipeId: string): Promise<void> {
    if (recipeId && !this.cart.sendingSucceeded) await this.events.next('cart.update.complete');
    await this.addIngredientsToCartByRecipeId(recipeId);
    void this.state.go('.', { addRecipeIngredients: null }, { location: 'replace' });
  }
}
