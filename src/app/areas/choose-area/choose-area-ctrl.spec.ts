import { TestBed } from '@angular/core/testing';
import { StateService } from '@uirouter/angular';
import { Cart } from '../../cart/cart';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { Navigation } from '../../frame/navigation';
import { QvProductTags } from '../../product/product-tags';
import { AreaFinder } from '../area-finder';
import { ChosenArea } from '../chosen-area';
import { QvDeliveryAreasService } from '../delivery-areas';
import { DeliveryMode } from '../delivery-mode';
import { CHOOSE_AREA_MODE } from '../enums';
import type { IndexedArea } from '../types';
import { AreaChoice } from './area-choice';
import { CHOOSE_AREA_STATES, ChooseAreaCtrl } from './choose-area-ctrl';

function create(names: () => Promise<{ names: string[] }> = async () => ({ names: [] })) {
  const areas = {
    filterDeliveryAreas: vi.fn(async () => ({ areas: [] })),
    autoCompleteDeliveryAreasWithFullData: vi.fn(names),
  };
  const others = [
    ...[AreaChoice, Cart, ChosenArea, Config, DeliveryMode, MDesign, Navigation, QvDeliveryAreasService],
    ...[QvProductTags, StateService],
  ];
  TestBed.configureTestingModule({
    providers: [
      ChooseAreaCtrl,
      { provide: OpenDialog, useValue: {} },
      { provide: AreaFinder, useValue: areas },
      ...others.map(provide => ({ provide, useValue: {} })),
    ],
  });
  const ctrl = TestBed.inject(ChooseAreaCtrl);
  const start = { chooseAreaMode: CHOOSE_AREA_MODE.TYPE_AREA, visibleState: CHOOSE_AREA_STATES.TYPE_AREA, area: 'Tel' };
  return { areas, ctrl: Object.assign(ctrl, start) };
}

it.each([
  ['no area', []],
  ['one area', ['Tel Aviv']],
  ['several areas', ['Tel Aviv', 'Tel Mond']],
])('keeps a newly typed text when the search for an earlier text finds %s', async (_, names) => {
  let tell!: (answer: { names: string[] }) => void;
  const { areas, ctrl } = create(() => new Promise(resolve => (tell = resolve)));
  const search = ctrl.searchTypedArea(true);
  await vi.waitFor(() => expect(areas.autoCompleteDeliveryAreasWithFullData).toHaveBeenCalled());
  ctrl.area = 'Haifa';
  ctrl.resetErrors();
  tell({ names });
  await search;
  expect(areas.filterDeliveryAreas).toHaveBeenCalledOnce();
  expect(ctrl).toMatchObject({ area: 'Haifa', addressChoices: undefined, visibleState: CHOOSE_AREA_STATES.TYPE_AREA });
});

it('says that no area was found if neither the typed name nor the only similar one has an area', async () => {
  const { areas, ctrl } = create(async () => {
    if (areas.filterDeliveryAreas.mock.calls.length > 2) throw new Error('Again and again');
    return { names: ['Tel Aviv'] };
  });
  ctrl.area = 'Tel A';
  await ctrl.searchTypedArea(true);
  expect(areas.filterDeliveryAreas).toHaveBeenCalledTimes(2);
  expect(ctrl.visibleState).toBe(CHOOSE_AREA_STATES.AREA_NOT_FOUND);
});

it.each([
  ['the first area that a search has found', CHOOSE_AREA_MODE.TYPE_AREA, 3, 1],
  ['the found area of the current retailer', CHOOSE_AREA_MODE.TYPE_AREA, 2, 2],
  [
    'all areas if the shopper has to choose from those of several retailers',
    CHOOSE_AREA_MODE.CHOOSE_RETAILER,
    2,
    undefined,
  ],
])('if the retailer hides the names of its branches, offers %s', (_, chooseAreaMode, retailerId, single) => {
  const { ctrl } = create();
  Object.assign(TestBed.inject(Config), { retailerId, retailer: { settings: { isHiddenBranchName: true } } });
  const foundAreas = [1, 2].map(id => ({ id, deliveryTypeId: 1, retailer: { id } }) as IndexedArea);
  expect(Object.assign(ctrl, { chooseAreaMode, foundAreas }).singleArea?.id).toBe(single);
});

it.each([
  ['removes the products that express delivery doesn’t accept', async () => false, 1],
  ['removes no products if the change of the area fails', () => Promise.reject(new Error('An outage')), 0],
])('choosing an area for express delivery %s', async (_name, take, times) => {
  const { ctrl } = create();
  const removeLines = vi.fn(async () => ({}));
  Object.assign(TestBed.inject(AreaChoice), { switchToArea: take, isAvailable: () => true });
  Object.assign(TestBed.inject(Cart), {
    getNonExpressDeliveryLines: () => [{}],
    getOverQuantityLines: () => [],
    removeLines,
  });
  Object.assign(TestBed.inject(MDesign), { dialog: async () => ({ isConfirmed: true }) });
  Object.assign(TestBed.inject(OpenDialog), { hide: () => undefined });
  Object.assign(TestBed.inject(StateService), { is: () => true });
  await ctrl.handleExpressDeliverySelection({ id: 2, branch: { id: 1 } } as IndexedArea);
  expect(removeLines).toHaveBeenCalledTimes(times);
});

it('if the shopper searches for “Tira”, but no area has this name, suggests “Tirat Carmel”', async () => {
  const { areas, ctrl } = create(async () => ({ names: ['Tirat Carmel'] }));
  ctrl.area = 'Tira';
  await ctrl.searchTypedArea(true);
  expect(areas.filterDeliveryAreas).toHaveBeenCalledTimes(1);
  expect(ctrl.addressChoices).toEqual(['Tirat Carmel']);
  ctrl.area = 'Tira';
  await ctrl.searchTypedArea(true);
  expect(ctrl).toMatchObject({ visibleState: CHOOSE_AREA_STATES.AREA_NOT_FOUND, searchedText: 'Tira' });
});

it('if the dialog closes while the chosen area is being set, the app doesn’t choose another one', () => {
  const { ctrl } = create();
  const take = vi.fn(() => new Promise<boolean>(() => undefined));
  Object.assign(TestBed.inject(AreaChoice), { switchToArea: take });
  const [scheduled, express] = [1, 2].map(id => ({ id, branch: { id: 1 } }) as IndexedArea);
  Object.assign(ctrl, { visibleState: CHOOSE_AREA_STATES.CHOOSE_AREA, result: 'oneStore', foundAreas: [scheduled] });
  void ctrl.chooseArea(express);
  TestBed.resetTestingModule();
  expect(take).toHaveBeenCalledOnce();
});
