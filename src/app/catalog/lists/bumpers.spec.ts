import { TestBed } from '@angular/core/testing';
import { product } from '../../../testing/cart';
import { DataLayer } from '../../analytics/data-layer';
import { Config } from '../../frame/config/config';
import { ListEntry, isBumper } from '../../product/bumper';
import { Bumpers } from './bumpers';

const config = { language: { id: 2 }, retailerId: 1, hubRetailer: { id: 50 } };

function setUp() {
  const push = vi.fn();
  TestBed.configureTestingModule({
    providers: [
      { provide: Config, useValue: config },
      { provide: DataLayer, useValue: { push } },
    ],
  });
  return { bumpers: TestBed.inject(Bumpers), push };
}

it('inserts recipes and banners into a product list, each right after a matching product', () => {
  const { bumpers, push } = setUp();
  let placed = 0;
  for (let run = 0; run < 50; run++) {
    const shown: ListEntry[] = [];
    for (let part = 0; part < 3; part++) {
      const page: ListEntry[] = Array.from({ length: 20 }, (_, at) =>
        product(part * 20 + at, {}, { recipes: [{ id: at % 7, languageId: 2 }], promotionBanners: [{ id: at }] }),
      );
      bumpers.handleProductsBumpers(shown, page);
      shown.push(...page);
    }
    const at = shown.flatMap((entry, index) => (isBumper(entry) ? [index] : []));
    placed += at.length;
    for (const [index, place] of at.entries()) {
      if (index) expect(place - at[index - 1]).toBeGreaterThan(5);
      const [before, bumper] = [shown[place - 1], shown[place]];
      expect('recipes' in before && [...before.recipes!, ...before.promotionBanners!]).toContain(bumper);
    }
    const names = at.map(index => JSON.stringify(shown[index]));
    expect(new Set(names).size).toBe(names.length);
  }
  expect(placed).toBeGreaterThan(50);
  expect(push).toHaveBeenCalledTimes(placed);
});

it.each([
  ['hides a recipe in another language', { bumper: { recipes: [{ id: 1, languageId: 1 }] }, isShown: false }],
  ['hides a recipe without a language', { bumper: { recipes: [{ id: 1 }] }, isShown: false }],
  ['shows a banner without a language', { bumper: { promotionBanners: [{ id: 1 }] }, isShown: true }],
  ['hides another retailer’s banner', { bumper: { promotionBanners: [{ id: 1, retailerId: 2 }] }, isShown: false }],
  [
    'shows a video of the portal that the retailer belongs to',
    { bumper: { videos: [{ id: 1, languageId: 2, retailerId: 50 }] }, isShown: true },
  ],
])('a product list %s', (_, { bumper, isShown }) => {
  const page: ListEntry[] = [product(1, {}, bumper), product(2)];
  setUp().bumpers.handleProductsBumpers([], page);
  expect(page.map(isBumper)).toEqual(isShown ? [false, true, false] : [false, false]);
});
