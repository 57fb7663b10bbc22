import { TestBed } from '@angular/core/testing';
import { ChosenArea } from '../../areas/chosen-area';
import { Session } from '../../account/session';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import type { Category, CategoryTree } from './category';
import { CATEGORIES_TYPES } from '../../product/enums';
import { actualType } from './category';
import { Tree } from './tree';

const shown = { isVisible: true };
const category = (id: number, rest: Partial<Category> = {}): Category => ({
  id,
  names: {},
  branches: { 12: shown },
  ...rest,
});

function setUp(categories: Category[], organization?: number) {
  const config: { branch: { id: number }; tree?: CategoryTree; waitForBranchId: () => Promise<number> } = {
    branch: { id: 12 },
    waitForBranchId: async () => 12,
  };
  const request = vi.fn(async () => ({ categories }));
  TestBed.configureTestingModule({
    providers: [
      ...[ChosenArea, Config].map(provide => ({ provide, useValue: config })),
      { provide: Api, useValue: { request } },
      { provide: Session, useValue: { getUserLoginData: () => ({ branchKeyOrganization: organization }) } },
    ],
  });
  return { tree: TestBed.inject(Tree), request, config };
}

const ids = (categories: Category[] = []): unknown[] =>
  categories.map(({ id, subCategories }) => (subCategories ? [id, ...ids(subCategories)] : id));

const all = () => [
  category(1, { subCategories: [category(11, { branches: {} }), category(12, { branches: { 12: {} } })] }),
  category(2, { branches: { '12_7': shown }, subCategories: [category(21, { branches: { '12_7': shown } })] }),
  category(3, { branches: { 12: shown, '12_7': shown }, organizations: [{ id: 7, isVisible: false }] }),
  category(4, { branches: { 13: shown }, subCategories: [category(41)] }),
];

it.each([
  ['a shopper', { organization: undefined, expected: [[1], 3] }],
  ['a member of an organisation', { organization: 7, expected: [[2, 21]] }],
])('leaves out categories that the branch hides from %s', async (_, { organization, expected }) => {
  const { tree, config } = setUp(all(), organization);
  expect(ids((await tree.getTree()).categories)).toEqual(expected);
  expect(ids(config.tree!.categories)).toEqual(expected);
});

it('requests the categories only once, unless the request fails', async () => {
  const { tree, request } = setUp(all());
  request.mockRejectedValueOnce(new Error('offline'));
  await expect(tree.getTree()).rejects.toThrow();
  const [one, other] = await Promise.all([tree.getTree(), tree.getTree()]);
  expect(one).toBe(other);
  await tree.getTree(true);
  expect(request).toHaveBeenCalledTimes(2);
});

it('a category without a type of its own has the type of the category above it', async () => {
  const { INHERIT, LARGE_ITEMS, REGULAR } = CATEGORIES_TYPES;
  const shelf = category(111, { type: INHERIT });
  const aisle = category(11, { type: INHERIT, subCategories: [shelf] });
  const { tree } = setUp([category(1, { type: LARGE_ITEMS, subCategories: [aisle] })]);
  const path = await tree.getCategory('111');
  expect(path!.map(({ id }) => id)).toEqual([111, 11, 1]);
  expect(actualType(path!)).toBe(LARGE_ITEMS);
  expect(await tree.getCategory(99)).toBeUndefined();
  expect(await tree.getCategoryActualTypeByCategoryId(99)).toBe(REGULAR);
});
