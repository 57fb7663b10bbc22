import { TestBed } from '@angular/core/testing';
import { User } from '../../account/user';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { ChooseAreaDialog } from '../choose-area-dialog';
import { DeliveryAreaAlert } from './delivery-area-alert';

it('finds areas by how their names begin, those of closed branches too, but none that can’t be chosen', async () => {
  const areas = (...names: string[]) => names.map((name, id) => ({ id, name, deliveryTypeId: 1 }));
  const carts = [{ id: 9, name: 'Haifa, from the store', deliveryTypeId: 3 }];
  const branches = [
    { areas: areas('Haifa', 'Old Haifa') },
    { isDisabled: true, areas: areas('haifa Port') },
    {},
    { areas: carts },
  ];
  TestBed.configureTestingModule({
    providers: [
      { provide: User, useValue: { getRetailerData: async () => ({ branches }) } },
      { provide: ChooseAreaDialog, useValue: {} },
      { provide: OpenDialog, useValue: {} },
    ],
  });
  const dialog = TestBed.runInInjectionContext(() => new DeliveryAreaAlert());
  // What is typed before they are known counts.
  const found = dialog.querySearch();
  dialog.searchText = 'HAI';
  expect((await found).map(({ name }) => name)).toEqual(['Haifa', 'haifa Port']);
});
