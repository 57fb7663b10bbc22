import { TestBed } from '@angular/core/testing';
import { createGuestSession } from '../../testing/account';
import { product } from '../../testing/cart';
import { Replacements } from './replacements';

afterEach(() => void vi.useRealTimers());

it('labels a product that is out of stock if the back end suggests replacements', async () => {
  const { config, request, logIn } = createGuestSession();
  await logIn();
  config['retailer'] = { settings: { enablePersonalReplacement: true } };
  const products = [product(1, { isOutOfStock: true }), product(2, { isOutOfStock: true }), product(3)];
  request.mockResolvedValueOnce([
    { id: 1, suggestions: [{ id: 9 }] },
    { id: 2, suggestions: [] },
  ]);
  await TestBed.inject(Replacements).injectSuggestionsForProducts(products);
  expect(request.mock.calls[1][0].data).toEqual({ productIds: [1, 2], excludeIds: [] });
  expect(products[0]).toMatchObject({ showReplacementLabel: true, _suggestions: [{ id: 9 }] });
  expect(products[1]).not.toHaveProperty('showReplacementLabel');
});
