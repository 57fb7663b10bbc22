import { TestBed } from '@angular/core/testing';
import { User } from '../../account/user';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { ChooseAreaDialog } from '../choose-area-dialog';
import { DeliveryAreaAlert } from './delivery-area-alert';

it('finds an area by the first letters of its name, or of a town in it', async () => {
  const areas = (...names: string[]) => names.map((name, id) => ({ id, name, deliveryTypeId: 1 }));
  const krayot = { id: 7, name: 'The Krayot', names: ['The Krayot', 'Kiryat Bialik', 'חיפה'].map(name => ({ name })) };
  const carts = [{ id: 9, name: 'Haifa, from the store', deliveryTypeId: 3 }];
  const branches = [
    { areas: areas('Haifa', 'Old Haifa') },
    { isDisabled: true, areas: areas('haifa Port') },
    {},
    { areas: [{ ...krayot, deliveryTypeId: 1 }, ...carts] },
  ];
  TestBed.configureTestingModule({
    providers: [
      { provide: User, useValue: { getRetailerData: async () => ({ branches }) } },
      { provide: ChooseAreaDialog, useValue: {} },
      { provide: OpenDialog, useValue: {} },
    ],
  });
  const dialog = TestBed.runInInjectionContext(() => new DeliveryAreaAlert());
  // The shopper may type before the areas are loaded.
  const found = dialog.querySearch();
  dialog.searchText = 'HAI';
  expect((await found).map(({ name }) => name)).toEqual(['Haifa', 'haifa Port']);
  for (const [text, name] of Object.entries({ kiry: 'Kiryat Bialik', 'kíryat-b': 'Kiryat Bialik', חיפ: 'חיפה' })) {
    dialog.searchText = text;
    expect(await dialog.querySearch()).toMatchObject([{ id: 7, name }]);
  }
});
