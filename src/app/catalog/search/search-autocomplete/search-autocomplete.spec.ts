import { TestBed } from '@angular/core/testing';
import { TransitionService } from '@uirouter/angular';
import { createCart, product } from '../../../../testing/cart';
import { Api } from '../../../frame/api/api';
import { Links } from '../../../frame/routing/links';
import { TagClauses } from '../../filters/tag-clauses';
import { Products } from '../../lists/products';
import { QvSearchAutocomplete } from './search-autocomplete';

it('removes the old suggestions if the request for a new search text fails', async () => {
  const request = vi.fn().mockRejectedValue({ statusCode: 0 });
  request.mockResolvedValueOnce({ suggestions: { suggestProducts: { products: [product(1)] } } });
  TestBed.overrideComponent(QvSearchAutocomplete, { set: { template: '<div #panel></div>', imports: [] } });
  const { cart } = createCart({
    providers: [
      { provide: Api, useValue: { request } },
      { provide: Links, useValue: {} },
      { provide: Products, useValue: { productsEditContext: () => ({}) } },
      { provide: TagClauses, useValue: { parsePermanentProductTags: async (params: object) => params } },
      { provide: TransitionService, useValue: { onStart: () => () => undefined } },
    ],
  });
  vi.spyOn(cart, 'getProducts').mockImplementation(products => products as never);
  const fixture = TestBed.createComponent(QvSearchAutocomplete);
  const screen = fixture.componentInstance;
  const field = Object.assign(document.createElement('input'), { addEventListener: () => undefined });
  const type = async (query: string) => {
    fixture.componentRef.setInput('query', query);
    fixture.componentRef.setInput('field', field);
    fixture.detectChanges();
    await screen['request']();
    return screen['products'].length;
  };
  expect([await type('milk'), await type('bread')]).toEqual([1, 0]);
});
