import { fitIntoFrame, limitOffset } from './zoomed';

it.each([
  [1, 0],
  [3, 100],
  [9, 133],
])('a picture with a zoom factor of %d can be moved by at most %d pixels', (factor, most) => {
  const square = { width: 300, height: 300 };
  const { x, y } = limitOffset({ x: 999, y: -999 }, square, square, factor);
  expect([Math.round(x), Math.round(-y)]).toEqual([most, most]);
});

it('scales a picture to fit into its frame', () => {
  const frame = { width: 300, height: 600 };
  expect(fitIntoFrame({ width: 100, height: 100 }, frame)).toEqual({ width: 300, height: 300 });
  expect(fitIntoFrame({ width: 0, height: 0 }, frame)).toEqual({ width: 0, height: 0 });
});
