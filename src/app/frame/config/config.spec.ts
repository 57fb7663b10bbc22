import { APP_BASE_HREF, BrowserPlatformLocation, PlatformLocation } from '@angular/common';
import { TestBed } from '@angular/core/testing';
import { Session } from '../../account/session';
import { BranchChoice } from '../../areas/branch-choice';
import { ChosenArea } from '../../areas/chosen-area';
import { QvDeliveryAreasService } from '../../areas/delivery-areas';
import { DELIVERY_TYPES } from '../../areas/enums';
import { setup } from '../../areas/setup';
import { Api } from '../api/api';
import { AppEvents, Events } from '../events';
import { Reload } from '../reload';
import { Config } from './config';
import type { Area, Branch, RetailerSettings } from './types';

const area = (id: number, more: Partial<Area> = {}): Area => ({
  id,
  name: `Area ${id}`,
  deliveryTypeId: DELIVERY_TYPES.DELIVERY,
  ...more,
});
const branch = (id: number, areas: Area[], more: Partial<Branch> = {}): Branch => ({
  id,
  name: `Branch ${id}`,
  isOnline: true,
  areas,
  ...more,
});

const shop = (): RetailerSettings => ({
  id: 1,
  status: 2,
  settings: {},
  branches: [
    branch(5, [area(51, { names: [{ name: 'Old Town' }, { name: 'Harbour' }] }), area(52)]),
    branch(6, [area(61)]),
    branch(7, [area(71)], { isDisabled: true }),
    branch(8, [area(81)], { isOnline: false }),
    branch(9, [area(91)]),
  ],
  languages: [{ languageId: 2 }, { languageId: 1 }],
});

/** Starts the app at a URL, with `stored` in the device's storage. */
async function start(
  url = '/',
  stored: Record<string, string> = {},
  { retailer = shop(), others = [] as RetailerSettings[], areasFail = false } = {},
) {
  localStorage.clear();
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
  history.replaceState(null, '', url);
  qv.mobileData.multiRetailers = { is: false, ...(others.length && { retailers: [retailer, ...others] }) };
  const reload = vi.fn();
  const user = { getUserLoginData: () => undefined, isOrganizationBranch: (id: number) => id !== 9 };
  const request = async ({ url }: { url: string }) => (url.endsWith('/configuration') ? retailer : {});
  TestBed.resetTestingModule().configureTestingModule({
    providers: [
      setup,
      { provide: APP_BASE_HREF, useValue: '/' },
      { provide: PlatformLocation, useClass: BrowserPlatformLocation },
      { provide: Api, useValue: { request } },
      { provide: Reload, useValue: { reloadAt: reload } },
      { provide: Session, useValue: user },
    ],
  });
  const heard: string[] = [];
  const events = TestBed.inject(Events);
  const names: (keyof AppEvents)[] = [
    'config.language.set',
    'config.initiated',
    'config.branchAreaId.set',
    'config.branch.set',
  ];
  for (const name of names) events.on(name, () => heard.push(name));
  if (areasFail) vi.spyOn(TestBed.inject(QvDeliveryAreasService), 'initBranchAndArea').mockRejectedValue('broken');
  const config = TestBed.inject(Config);
  await config.waitForInit();
  return { config, chosen: TestBed.inject(ChosenArea), branches: TestBed.inject(BranchChoice), heard, reload };
}

const kept = () =>
  Object.fromEntries(
    ['BranchId', 'BranchAreaId', 'IsAreaChosen', 'LanguageId'].map(key => [key, localStorage.getItem(`zentaro${key}`)]),
  );

it('the app starts in the stored branch and area', async () => {
  const { chosen, heard } = await start('/', {
    zentaroBranchId: '5',
    zentaroBranchAreaId: '52',
    zentaroIsAreaChosen: 'true',
  });
  expect(chosen).toMatchObject({ branch: { id: 5 }, branchAreaId: 52, branchAreaName: 'Area 52', isChosenArea: true });
  expect(heard).toEqual(['config.language.set', 'config.branch.set', 'config.branchAreaId.set', 'config.initiated']);
});

it('the app starts without a branch if none is stored, or if restoring it fails', async () => {
  expect((await start()).heard).toEqual(['config.language.set', 'config.initiated']);
  vi.spyOn(console, 'error').mockReturnValueOnce();
  expect((await start('/', {}, { areasFail: true })).heard).toEqual(['config.language.set', 'config.initiated']);
});

it('removes the stored area if the branch no longer delivers there', async () => {
  const { chosen } = await start('/', {
    zentaroBranchId: '5',
    zentaroBranchAreaId: '61',
    zentaroIsAreaChosen: 'true',
  });
  expect(chosen).toMatchObject({ branchAreaId: 0, isChosenArea: false });
  expect(kept()).toMatchObject({ BranchId: '5', BranchAreaId: null, IsAreaChosen: null });
});

it('a link can open another branch without replacing the stored one', async () => {
  const before = { zentaroBranchId: '5', zentaroBranchAreaId: '52', zentaroIsAreaChosen: 'true' };
  const { branches, chosen, config, reload } = await start('/?branchId=6&inviteId=3', before);
  expect(chosen).toMatchObject({ branch: { id: 6 }, branchAreaId: 61, isChosenArea: false });
  await config.setLanguage(config.languages[2]);
  expect(kept()).toEqual({ BranchId: '5', BranchAreaId: '52', IsAreaChosen: 'true', LanguageId: '1' });
  expect(await branches.changeBranch(5, 51)).toBe(true);
  expect(kept()).toEqual({ BranchId: '5', BranchAreaId: '51', IsAreaChosen: 'true', LanguageId: '1' });
  await vi.waitFor(() => expect(reload).toHaveBeenCalledWith('/?inviteId=3'));
});

it('stores the branch that a link has opened when the shopper chooses an area of this branch', async () => {
  const before = { zentaroBranchId: '6', zentaroBranchAreaId: '61' };
  const { branches } = await start('/?branchId=5', before);
  await branches.changeBranch(5, 52);
  expect(kept()).toMatchObject({ BranchId: '5', BranchAreaId: '52', IsAreaChosen: 'true' });
});

describe('changeBranch()', () => {
  const other = { ...shop(), id: 2, branches: [branch(20, [area(201)])] };

  it.each([
    ['removes the filter for express products', '{"1":[1088]}', null],
    ['keeps the shopper’s own filters', '{"1":[5],"of":1088}', '{"1":[5],"of":1088}'],
  ])('%s that an earlier visit has left in another retailer’s shop', async (_, stored, left) => {
    const { branches } = await start('/', { 'zentaro-permanentFilters.of.2': stored }, { others: [other] });
    qv.mobileData.multiRetailers.is = true;
    await branches.changeBranch(20, 201, { newRetailerId: 2 });
    expect(localStorage.getItem('zentaro-permanentFilters.of.2')).toBe(left);
  });

  interface Change {
    args: unknown[];
    answer?: boolean;
    branchId?: number;
    areaId: number;
    name?: string;
    quiet?: string;
  }
  it.each<[string, Change]>([
    [
      'moves to another area of the same branch without a reload',
      { args: [5, 52], answer: false, branchId: 5, areaId: 52 },
    ],
    [
      'shows the area by the name that the shopper has typed',
      { args: [5, 51, { typedArea: 'harb' }], areaId: 51, name: 'harb' },
    ],
    ['reloads the app for another branch', { args: [6, 61], answer: true, branchId: 6, areaId: 61, quiet: 'true' }],
    [
      'reloads the app for a branch of another retailer',
      { args: [20, 201, { newRetailerId: 2 }], answer: true, branchId: 20, areaId: 201 },
    ],
    ['refuses an area that the branch doesn’t have', { args: [6, 51], areaId: 52 }],
    [
      'chooses an area itself with “forceBranchChange” if the branch lacks the given one',
      { args: [6, 51, { forceBranchChange: true }], answer: true, branchId: 6, areaId: 61, quiet: 'true' },
    ],
    ['refuses a disabled branch', { args: [7, 71], areaId: 52 }],
    ['refuses an offline branch', { args: [8, 81], areaId: 52 }],
    ['refuses a branch outside the shopper’s organisation', { args: [9, 91], areaId: 52 }],
    ['refuses to change the branch if no area is given', { args: [5, undefined], areaId: 52 }],
  ])('%s', async (_, { args, answer = false, branchId = 5, areaId, name, quiet = null }) => {
    const stored = { zentaroBranchId: '5', zentaroBranchAreaId: '52' };
    const { branches, chosen, reload } = await start('/', stored, { others: [other] });
    expect(await branches.changeBranch(...(args as Parameters<BranchChoice['changeBranch']>))).toBe(answer);
    await new Promise(resolve => setTimeout(resolve));
    expect(reload).toHaveBeenCalledTimes(+answer);
    expect([chosen.branch?.id, chosen.branchAreaId]).toEqual([branchId, areaId]);
    expect(localStorage.getItem('preventDialogsOnLoad')).toBe(quiet);
    if (name) expect(chosen.branchAreaName).toBe(name);
  });
});

it('removes the login token from the URL only on the home screen', async () => {
  const { config } = await start('/?token=abc&userId=12&loginOrRegister=1&branchId=6');
  expect(config.loginAsData).toMatchObject({ token: 'abc', userId: 12, branchId: 6 });
  expect(location.search).toBe('?userId=12&branchId=6');
  expect((await start('/cart?token=abc&userId=12')).config.loginAsData.token).toBe('abc');
  expect(location.search).toBe('?token=abc&userId=12');
});

it('offers only the languages in the retailer’s setting “activeLanguages”', async () => {
  const cultures = async (activeLanguages?: string) => {
    const { config } = await start('/', {}, { retailer: { ...shop(), settings: { activeLanguages } } });
    return config.retailerLanguages.map(({ culture }) => culture);
  };
  expect(await cultures()).toEqual(['en', 'he']);
  expect(await cultures('[5,"1"]')).toEqual(['fr', 'he']);
  expect(await cultures('[]')).toEqual([]);
  expect(await cultures('[5,')).toEqual(['en', 'he']);
  expect(await cultures('{}')).toEqual(['en', 'he']);
});
