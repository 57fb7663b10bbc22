import { TestBed } from '@angular/core/testing';
import { createCart } from '../../../../testing/cart';
import { MDesign } from '../../../frame/dialogs/m-design';
import { ShoppingList } from '../shopping-list';
import { MyShoppingListsCtrl } from './my-shopping-lists';

/** Two lists, as the back end has them. */
async function open() {
  const stored = [1, 2].map(id => ({ id, name: `List ${id}` }));
  const getLists = vi.fn(async () => ({ shopLists: stored.map(list => ({ ...list })) }));
  const request = async (_method: string, name: string, id: number) => (stored[id - 1].name = name);
  TestBed.overrideComponent(MyShoppingListsCtrl, { set: { template: '', imports: [] } });
  createCart({
    providers: [
      { provide: MDesign, useValue: {} },
      { provide: ShoppingList, useValue: { getLists, request } },
    ],
  });
  const screen = TestBed.createComponent(MyShoppingListsCtrl).componentInstance;
  await screen['load']();
  const names = () => screen['myShoppingLists']!.map(({ name, newName }) => newName ?? name);
  return { getLists, names, screen, stored };
}

it('what another device has renamed shows, and who is looking at a name takes none back', async () => {
  const { names, screen, stored } = await open();
  const second = screen['myShoppingLists']![1];
  screen['editShopList'](second);
  for (const list of stored) list.name = 'Elsewhere';
  await screen['load']();
  expect(names()).toEqual(['Elsewhere', 'List 2']);
  await screen['saveNewName'](second);
  expect(stored[1].name).toBe('Elsewhere');
});

it('an answer from before a list was renamed doesn’t take the new name back', async () => {
  const { getLists, names, screen, stored } = await open();
  const old = { shopLists: stored.map(list => ({ ...list })) };
  let answer!: (lists: typeof old) => void;
  getLists.mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
  const reading = screen['load']();
  const [list] = screen['myShoppingLists']!;
  Object.assign(list, { isEditing: true, newName: 'New' });
  await screen['saveNewName'](list);
  list.newName = undefined;
  answer(old);
  await reading;
  expect(names()[0]).toBe('New');
});
