import { DialogRef } from '@angular/cdk/dialog';
import { TestBed } from '@angular/core/testing';
import { User } from '../../account/user';
import { MDesign } from '../../frame/dialogs/m-design';
import { DeliveryAreaAlert } from './delivery-area-alert';

it('finds areas by how their names begin, those of closed branches too', async () => {
  const areas = (...names: string[]) => names.map((name, id) => ({ id, name, deliveryTypeId: 1 }));
  const branches = [{ areas: areas('Haifa', 'Old Haifa') }, { isDisabled: true, areas: areas('haifa Port') }, {}];
  TestBed.configureTestingModule({
    providers: [
      { provide: User, useValue: { getRetailerData: async () => ({ branches }) } },
      { provide: MDesign, useValue: {} },
      { provide: DialogRef, useValue: { config: {}, containerInstance: { _addAriaLabelledBy: vi.fn() } } },
    ],
  });
  const fixture = TestBed.createComponent(DeliveryAreaAlert);
  const dialog = fixture.componentInstance;
  expect(dialog.querySearch()).toEqual([]);
  fixture.detectChanges();
  await fixture.whenStable();
  expect(dialog.querySearch()).toHaveLength(3);
  const input = (fixture.nativeElement as HTMLElement).querySelector('input')!;
  input.value = 'HAI';
  input.dispatchEvent(new Event('input'));
  expect(dialog.querySearch().map(({ name }) => name)).toEqual(['Haifa', 'haifa Port']);
});
