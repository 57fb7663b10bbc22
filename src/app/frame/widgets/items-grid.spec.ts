import { doubledCells } from './items-grid';

describe('doubledCells', () => {
  it.each([
    [2, 7, 3],
    [0, 9, 3],
    [4, 6, 5],
    [0, 5, 1],
    // Too few cells to fill the row.
    [1, 1, 3],
    [0, 0, 3],
  ])('widens %i of %i cells to fill the gaps in a grid with %i columns', (doubled, count, columns) => {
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
