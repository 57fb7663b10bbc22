import { TestBed } from '@angular/core/testing';
import { User } from '../../account/user';
import { MDesign } from '../../frame/dialogs/m-design';
import { ChooseAreaDialog } from '../choose-area-dialog';
import { DeliveryAreaAlert } from './delivery-area-alert';

it('finds areas by how their names begin, those of closed branches too', async () => {
  const areas = (...names: string[]) => names.map((name, id) => ({ id, name, deliveryTypeId: 1 }));
  const branches = [{ areas: areas('Haifa', 'Old Haifa') }, { isDisabled: true, areas: areas('haifa Port') }, {}];
  TestBed.configureTestingModule({
    providers: [
      { provide: User, useValue: { getRetailerData: async () => ({ branches }) } },
      { provide: ChooseAreaDialog, useValue: {} },
      { provide: MDesign, useValue: {} },
    ],
  });
  const dialog = TestBed.runInInjectionContext(() => new DeliveryAreaAlert());
  expect(dialog.querySearch()).toEqual([]);
  await Promise.resolve();
  expect(dialog.querySearch()).toHaveLength(3);
  dialog.searchText = 'HAI';
  expect(dialog.querySearch().map(({ name }) => name)).toEqual(['Haifa', 'haifa Port']);
});
