import { TestBed } from '@angular/core/testing';
import { User } from '../account/user';
import { Config } from '../frame/config/config';
import type { Branch } from '../frame/config/types';
import { BranchChoice } from './branch-choice';
import { ChosenArea, isStoredAreaChosen } from './chosen-area';
import { DeliveryMode } from './delivery-mode';
import { ShopperPlace } from './shopper-place';

afterEach(() => localStorage.clear());

it.each([
  ['their own choice', true],
  ['the app’s default', false],
])('when the shopper returns from another branch, their area still counts as %s', async (_, isChosen) => {
  const [home, away] = [5, 6].map(id => ({ id, isOnline: true, areas: [{ id: id * 100 }] }) as Branch);
  const go = (branch: Branch) => {
    chosen.setBranch(branch);
    chosen.setBranchArea(branch.id * 100);
    chosen.setIsChosenArea(true);
  };
  const providers = [
    { provide: Config, useValue: { retailer: { branches: [home, away] }, loginAsData: {} } },
    { provide: User, useValue: { settings: {} } },
    { provide: DeliveryMode, useValue: {} },
    { provide: BranchChoice, useValue: { changeBranch: async () => go(home) } },
  ];
  TestBed.configureTestingModule({ providers });
  const [chosen, place] = [TestBed.inject(ChosenArea), TestBed.inject(ShopperPlace)];
  go(home);
  chosen.setIsChosenArea(isChosen);
  const { currentPlace } = place;
  go(away);
  await place.restorePlace(currentPlace);
  expect([chosen.branch?.id, isStoredAreaChosen()]).toEqual([5, isChosen]);
});
