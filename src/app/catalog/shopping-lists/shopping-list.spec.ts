import { TestBed } from '@angular/core/testing';
import { Cart } from '../../cart/cart';
import { Api } from '../../frame/api/api';
import { product } from '../../../testing/cart';
import { ShoppingList } from './shopping-list';

/**
 * Creates the service with a back end whose first response gets lost. `isTaken` says whether the first request arrived.
 */
function open(isTaken: boolean) {
  const lists = [{ id: 1, name: 'Every week', items: [] as string[] }];
  let isLost = true;
  const request = async ({ method, url, data }: { method: string; url: string; data?: { name: string } }) => {
    if (method === 'GET') return { shopLists: lists };
    const isFirst = isLost;
    isLost = false;
    if (isFirst && !isTaken) throw { statusCode: 0 };
    if (data?.name) lists.push({ id: lists.length + 1, name: data.name, items: [] });
    else if (lists[0].items.includes(url)) throw { statusCode: 409 };
    else lists[0].items.push(url);
    if (isFirst) throw { statusCode: 0 };
    return { id: lists.length };
  };
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request } },
      { provide: Cart, useValue: {} },
    ],
  });
  return { lists, service: TestBed.inject(ShoppingList) };
}

describe.each([
  ['response', true],
  ['request', false],
])('a retry after a lost %s', (_name, isTaken) => {
  it('creates only one shopping list', async () => {
    const { lists, service } = open(isTaken);
    await expect(service.create('Picnic')).rejects.toEqual({ statusCode: 0 });
    expect(await service.create('Picnic')).toBe(2);
    expect(lists).toHaveLength(2);
    expect(await service.create('Picnic')).toBe(3);
  });

  it('reports that the product was added to the shopping list', async () => {
    const { service } = open(isTaken);
    const line = { product: product(1), quantity: 1 };
    await expect(service.addProduct(1, line)).rejects.toEqual({ statusCode: 0 });
    expect(await service.addProduct(1, line)).toBe(true);
    expect(await service.addProduct(1, line)).toBe(false);
  });
});
