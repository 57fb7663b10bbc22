import { TestBed } from '@angular/core/testing';
import { createCart } from '../../../../testing/cart';
import { MDesign } from '../../../frame/dialogs/m-design';
import { ShoppingList } from '../shopping-list';
import { MyShoppingListsCtrl } from './my-shopping-lists';

/** Opens the screen with a back end that stores two lists. */
async function open() {
  const stored = [1, 2].map(id => ({ id, name: `List ${id}` }));
  const getLists = vi.fn(async () => ({ shopLists: stored.map(list => ({ ...list })) }));
  const request = vi.fn(async (_method: string, name: string, id: number) => (stored[id - 1].name = name));
  const create = async (name: string) => void stored.push({ id: stored.length + 1, name });
  const design = { dialog: vi.fn() };
  TestBed.overrideComponent(MyShoppingListsCtrl, { set: { template: '', imports: [] } });
  createCart({
    providers: [
      { provide: MDesign, useValue: design },
      { provide: ShoppingList, useValue: { create, getLists, request } },
    ],
  });
  const screen = TestBed.createComponent(MyShoppingListsCtrl).componentInstance;
  await screen['load']();
  const rename = (newName: string) => {
    const [list] = screen['myShoppingLists']!;
    screen['editShopList'](list);
    list.newName = newName;
    return screen['saveNewName'](list);
  };
  const names = () => screen['myShoppingLists']!.map(({ name, newName }) => newName ?? name);
  return { design, getLists, names, rename, request, screen, stored };
}

it('closing a list’s name field without a change keeps a new name from another device', async () => {
  const { names, screen, stored } = await open();
  const second = screen['myShoppingLists']![1];
  screen['editShopList'](second);
  for (const list of stored) list.name = 'Elsewhere';
  await screen['load']();
  expect(names()).toEqual(['Elsewhere', 'List 2']);
  await screen['saveNewName'](second);
  expect(stored[1].name).toBe('Elsewhere');
});

it.each([
  ['a response', (screen: MyShoppingListsCtrl) => screen['load']()],
  ['a background response', (screen: MyShoppingListsCtrl) => screen['loadLists']({ fireAndForgot: true })],
])('keeps the new name of a list when %s with the old name arrives late', async (_case, load) => {
  const { getLists, names, screen, stored } = await open();
  const old = { shopLists: stored.map(list => ({ ...list })) };
  let answer!: (lists: typeof old) => void;
  getLists.mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
  const reading = load(screen);
  const [list] = screen['myShoppingLists']!;
  Object.assign(list, { isEditing: true, newName: 'New' });
  await screen['saveNewName'](list);
  list.newName = undefined;
  answer(old);
  await reading;
  expect(names()[0]).toBe('New');
});

it('renaming a list twice keeps the second name, even if the first request is slow', async () => {
  const { names, rename, request, screen, stored } = await open();
  const [list] = screen['myShoppingLists']!;
  let arrive!: () => void;
  const late = new Promise<void>(resolve => (arrive = resolve));
  request.mockImplementationOnce((_method, name) => late.then(() => (stored[0].name = name)));
  const first = rename('First');
  await screen['load']();
  screen['editShopList'](list);
  expect(names()[0]).toBe('First');
  const second = rename('Second');
  arrive();
  await Promise.all([first, second]);
  expect(stored[0].name).toBe('Second');
  expect(list).toMatchObject({ name: 'Second', isEditing: false });
});

it.each([
  ['the old name if saving fails', [false], 'List 1', true],
  ['the old name if saving fails twice', [false, false], 'List 1', true],
  ['the first new name if saving the second fails', [true, false], 'New 1', true],
  ['the second new name if saving the first fails', [false, true], 'New 2', false],
])('a renamed shopping list shows %s', async (_case, sent, name, isEditing) => {
  const { rename, request, screen } = await open();
  for (const isSent of sent) request.mockImplementationOnce(async () => (isSent ? '' : Promise.reject({})));
  await Promise.all(sent.map((_, i) => rename(`New ${i + 1}`)));
  expect(screen['myShoppingLists']![0]).toMatchObject({ name, isEditing, newName: `New ${sent.length}` });
});

it('shows a new list even if the shopper closed the dialog before the list was created', async () => {
  const { design, names, screen } = await open();
  let create!: (name: string, isAdd: boolean) => Promise<void>;
  design.dialog.mockImplementation(({ inputs }) => {
    create = inputs.create;
    return Promise.reject();
  });
  await screen['createNewList']();
  await create('Weekend', false);
  await vi.waitFor(() => expect(names()).toContain('Weekend'));
});
