import { createCart, product } from '../../../testing/cart';
import { TestBed } from '@angular/core/testing';
import { ingredientText } from './ingredient-text';
import { QvRecipeService } from './qv-recipe-service';
import { readOutsideRecipe } from './recipe';
import { isValidRecipeQuery } from './recipe-by-address';

it.each([
  ['opens one of the shop’s recipes by its id', '301', true],
  ['opens a recipe that it contains as JSON', '{"groups":[]}', true],
  ['opens a recipe that it contains as JSON, encoded twice', '%7B%22groups%22%3A%5B%5D%7D', true],
  ['opens nothing if it is empty', '', false],
  ['opens nothing if it is a word', 'soup', false],
  ['opens nothing if it is a word as JSON', '"soup"', false],
  ['opens nothing if it is null', 'null', false],
  ['opens nothing if it is a percent sign', '%', false],
])('the URL parameter “recipe” %s', (_name, text, isRecipe) => {
  expect(isValidRecipeQuery(text)).toBe(isRecipe);
});

it('ignores scripts and prices in a recipe that another site has sent', () => {
  const ingredient = {
    name: { evil: 1 },
    quantity: '2.5',
    productsFilters: [{ barcode: 729 }, { barcode: {} }],
    products: [{ product: { id: 5, names: { 2: { short: 'Gold' } }, branch: { regularPrice: 0 } } }],
  };
  const recipe = {
    name: '<b>Soup</b>',
    image: 'javascript:alert(1)',
    sourceUrl: 'data:text/html,<script>1</script>',
    preparationTime: -5,
    groups: [null, { steps: 'boil', ingredients: [ingredient] }],
  };
  expect(readOutsideRecipe(JSON.stringify(recipe))).toEqual({
    name: '<b>Soup</b>',
    groups: [
      { steps: [], ingredients: [] },
      {
        steps: [],
        ingredients: [{ quantity: 2.5, unitOfMeasureNames: {}, productsFilters: [{ barcode: '729' }] }],
      },
    ],
  });
  expect(readOutsideRecipe('{"sourceUrl":"https://x.example"}')).toBeUndefined();
});

describe('the ingredients of a recipe', () => {
  it.each([
    { quantity: 2.5, text: '2 1/2 cup milk' },
    { quantity: 0.25, text: '1/4 cup milk' },
    { quantity: 3, text: '3 cup milk' },
    { quantity: 0.33, text: '1/3 cup milk' },
    { quantity: 3, unitOfMeasureId: 8, text: '3 milk' },
    { unitOfMeasureId: 8, text: 'milk' },
  ])('are written with fractions instead of decimals ($text)', ({ text, ...amount }) => {
    createCart();
    const ingredient = { name: 'milk', unitOfMeasureNames: { 2: 'cup' }, ...amount };
    TestBed.inject(QvRecipeService).fixIngredientQuantity(ingredient);
    expect(ingredientText(ingredient).replace(/[\u2066\u2069]/g, '')).toBe(text);
  });

  it('when added to the cart, increase the quantity of a product that is already there', async () => {
    const flour = () => product(7, {}, { isWeighable: true, unitResolution: 0.2 });
    const group = {
      steps: [],
      ingredients: [{ quantity: 9, products: [{ product: flour() }, { product: product(8) }] }],
    };
    const answer = async ({ url }: { url: string }) => (url.includes('recipes/12') ? { groups: [group] } : {}) as never;
    const { cart } = createCart({ answer });
    await cart.addLine({ product: flour(), quantity: 1 });
    await TestBed.inject(QvRecipeService).addIngredientsToCartByRecipeId('12');
    expect(cart.getLines().map(({ id, quantity }) => [id, quantity])).toEqual([['70', 1.2]]);
  });
});
