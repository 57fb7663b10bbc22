import { TestBed } from '@angular/core/testing';
import { Config } from '../frame/config/config';
import type { Branch } from '../frame/config/types';
import { ChosenArea } from './chosen-area';

afterEach(() => localStorage.clear());

it.each([
  ['another branch than the own one', '5', true],
  ['a branch, for who has none yet', '', true],
  ['the own branch', '6', false],
])('a link to %s: the shopper only looks at it? %s', (_, own, isVisiting) => {
  localStorage.setItem('zentaroBranchId', own);
  TestBed.configureTestingModule({ providers: [{ provide: Config, useValue: {} }] });
  const chosen = TestBed.inject(ChosenArea);
  chosen.isQueryBranch = true;
  chosen.setBranch({ id: 6 } as Branch);
  expect(chosen.isVisiting).toBe(isVisiting);
});
