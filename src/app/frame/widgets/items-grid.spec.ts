import { doubledCells } from './items-grid';

describe('doubledCells', () => {
  it.each([
    { count: 7, columns: 3, doubled: 2 },
    { count: 9, columns: 3, doubled: 0 },
    { count: 6, columns: 5, doubled: 4 },
    { count: 5, columns: 1, doubled: 0 },
    // Too few cells to fill the row.
    { count: 1, columns: 3, doubled: 1 },
    { count: 0, columns: 3, doubled: 0 },
  ])('widens $doubled of $count cells to fill gaps in a grid of $columns columns', ({ count, columns, doubled }) => {
    for (let turn = 0; turn < 50; turn++) {
      const cells = doubledCells(count, columns);
      expect(cells.size).toBe(doubled);
      let column = 0;
      for (let cell = 0; cell < count; cell++) {
        column += cells.has(cell) ? 2 : 1;
        // No cell reaches past the last column.
        expect(column).toBeLessThanOrEqual(columns);
        column %= columns;
      }
    }
  });
});
