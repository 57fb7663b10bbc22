import { TestBed } from '@angular/core/testing';
import { StateService } from '@uirouter/angular';
import { createCart, product } from '../../../../testing/cart';
import { MDesign } from '../../../frame/dialogs/m-design';
import { ShoppingList } from '../shopping-list';
import { SingleShoppingListCtrl } from './single-shopping-list';

/**
 * Opens a list with one product. Set `list.isGone` if another tab has deleted the list. With `list.canGo = false`, the
 * request to delete the list gets no response.
 */
async function open() {
  const go = vi.fn(async () => undefined);
  const family = { id: 1, categoriesPaths: [[{ id: 1 }]] };
  const item = (id: number) => ({ product: product(id, {}, { family } as never), quantity: 1 });
  const list = { isGone: false, canGo: true, items: [item(1)] };
  const answer = async () => {
    if (list.isGone) throw { statusCode: 404 };
    return { name: 'Week', items: list.items };
  };
  const request = vi.fn(async (method: string) => {
    if (method === 'DELETE' && !list.canGo) throw { statusCode: 0 };
    return answer();
  });
  const removeItem = async () => {
    await answer();
    list.items = list.items.slice(1);
  };
  TestBed.overrideComponent(SingleShoppingListCtrl, { set: { template: '', imports: [] } });
  const { cart } = createCart({
    providers: [
      { provide: MDesign, useValue: { waitUntilNoneBlocks: async () => undefined } },
      {
        provide: ShoppingList,
        useValue: { request, getList: answer, removeItem, saveItemInBackground: answer, patchShopListItems: answer },
      },
      { provide: StateService, useValue: { go, params: { listId: 5 } } },
    ],
  });
  vi.spyOn(cart, 'setCartLineReplacements').mockResolvedValue();
  const fixture = TestBed.createComponent(SingleShoppingListCtrl);
  fixture.detectChanges();
  await fixture.whenStable();
  return { fixture, go, item, list, request, screen: fixture.componentInstance };
}

it('removing a product closes the shopping list if another tab has deleted the list', async () => {
  const { go, list, screen } = await open();
  list.isGone = true;
  await screen['removeItem'](screen['allItems']![0]);
  expect(go).toHaveBeenCalledWith('^', undefined, { location: 'replace' });
});

it('after deleting a shopping list, stays on the screen that the shopper has opened meanwhile', async () => {
  const { fixture, go, screen } = await open();
  const deleted = screen['deleteShopList']();
  fixture.destroy();
  await deleted;
  expect(go).not.toHaveBeenCalled();
});

it('removing the last product shows an empty list if the list can’t be deleted', async () => {
  const { go, list, screen } = await open();
  list.canGo = false;
  await screen['removeItem'](screen['allItems']![0]);
  expect(go).not.toHaveBeenCalled();
  expect(screen['groups']).toEqual([]);
});

it('removing the last product doesn’t delete the list if another device has added a product', async () => {
  const { go, item, list, request, screen } = await open();
  list.items.push(item(2));
  await screen['removeItem'](screen['allItems']![0]);
  expect(request).not.toHaveBeenCalledWith('DELETE', undefined, 5);
  expect(go).not.toHaveBeenCalled();
  expect(screen['allItems']!.map(({ product }) => product.id)).toEqual([2]);
});

it('keeps a quantity that the shopper changes while the list is being reloaded', async () => {
  const { item, list, screen } = await open();
  const [row] = screen['allItems']!;
  list.items = [{ ...item(1), quantity: 3 }, item(2)];
  await screen['refreshUnlessChanging']();
  expect(screen['allItems']).toMatchObject([{ quantity: 3 }, { quantity: 1 }]);
  expect(screen['allItems']![0]).toBe(row);

  const late = { name: 'Week', items: list.items };
  const answer = new Promise<typeof late>(resolve => setTimeout(() => resolve(late), 50));
  vi.spyOn(TestBed.inject(ShoppingList), 'getList').mockReturnValueOnce(answer);
  const renewing = screen['refreshUnlessChanging']();
  screen['changeQuantity'](row, 1);
  await expect(renewing).rejects.toBeUndefined();
  expect(row.quantity).toBe(4);
});

it('saves the latest quantity of an item that couldn’t be removed', async () => {
  const { screen } = await open();
  const [row] = screen['allItems']!;
  const lists = TestBed.inject(ShoppingList);
  vi.spyOn(lists, 'removeItem').mockRejectedValue({ statusCode: 0 });
  const sent: unknown[] = [];
  vi.spyOn(lists, 'saveItemInBackground').mockImplementation(async (_id, { quantity }) => sent.push(quantity));
  screen['changeQuantity'](row, 1);
  screen['changeQuantity'](row, 1);
  await screen['removeItem'](row);
  expect(row.quantity).toBe(3);
  expect(sent).toEqual([2, 3]);
});
