import { Component, OnInit, inject, input } from '@angular/core';
import { Cart } from '../../../cart/cart';
import { outageText } from '../../../frame/api/outage';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { OpenDialog } from '../../../frame/dialogs/open-dialog';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { QvDialogUrlManager } from '../../../frame/dialogs/url-dialogs';
import { FILTERS } from '../../../frame/filters/filters';
import { QvIcon } from '../../../frame/icons/icon';
import { IMAGES_PATHS } from '../../../frame/images';
import { Root } from '../../../frame/root';
import { NativeShellService } from '../../../frame/shell/native-shell-service';
import { task } from '../../../frame/task';
import type { Product } from '../../../product/product';
import { trackAdConversions } from '../../lists/ad-conversions';
import { ProductList } from '../../lists/product-list/product-list';
import { IngredientTextPipe } from '../ingredient-text';
import { QvRecipeService } from '../qv-recipe-service';
import type { Ingredient, Recipe } from '../recipe';
import { RecipePaper } from '../recipe-paper';
import { RecipeText } from '../recipe-text';
import { ShareButton } from '../share-button';

/** An ingredient, and the products from which the shopper can choose for it. */
interface ProductIngredient {
  ingredient: Ingredient;
  products: Product[];
}

/** The dialog of a recipe: its ingredients and directions, and the products for it. */
@Component({
  selector: 'qv-single-recipe',
  imports: [FILTERS, IngredientTextPipe, ProductList, QvDialog, QvIcon, RecipeText, ShareButton],
  templateUrl: './single-recipe.html',
  styleUrl: './single-recipe.scss',
})
export class SingleRecipeCtrl implements OnInit {
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly paper = inject(RecipePaper);
  private readonly recipes = inject(QvRecipeService);
  private readonly urlDialogs = inject(QvDialogUrlManager);
  protected readonly images = IMAGES_PATHS;
  protected readonly config = inject(Config);

  readonly recipe = input.required<Recipe>();
  readonly showProductsOnly = input(false);

  protected readonly isDevice = !!inject(NativeShellService).shell;
  protected readonly showPrint = !this.isDevice && inject(Root).bodyClass.osType !== 'ios';
  protected productIngredients: ProductIngredient[] = [];
  protected showDetailsSection = false;
  /** Whether the dialog shows the products instead of the directions. */
  protected showsProducts = !!inject(OpenDialog).restoreAndKeep('products', (): boolean => this.showsProducts);
  protected readonly backClose = () => void this.urlDialogs.backClose();

  constructor() {
    const isOfRecipe = (product: Product) =>
      this.productIngredients.some(
        ({ ingredient, products }) => ingredient.conversionCount && products.includes(product),
      );
    trackAdConversions(isOfRecipe);
  }

  ngOnInit(): void {
    const { groups, description } = this.recipe();
    const ingredients = groups.flatMap(group => group.ingredients ?? []);
    for (const ingredient of ingredients) {
      this.recipes.fixIngredientQuantity(ingredient);
      const products = ingredient.products?.map(({ product }) => this.cart.getProduct(product));
      if (products?.length) this.productIngredients.push({ ingredient, products });
    }
    this.showDetailsSection =
      !this.showProductsOnly() &&
      (!!description || groups.some(({ steps }) => steps?.length) || ingredients.some(({ name }) => name));
    this.showsProducts ||= !this.showDetailsSection;
  }

  protected printRecipe(): void {
    void this.paper.print(this.recipe());
  }

  protected readonly saveRecipe = task(() =>
    this.paper.downloadAsPicture(this.recipe()).catch(() => this.design.alert(outageText())),
  );
}
