import { Measures, glide, nearest, restOf, within } from './strip';

const measures: Measures = {
  width: 400,
  optionWidth: 100,
  count: 10,
  visible: 4,
  lead: 0,
  toLast: true,
  exact: false,
};

describe('the strip', () => {
  it('finds the option nearest to its start, halves further on', () => {
    expect([0, -49, -50, -149, 30].map(offset => nearest(offset, measures))).toEqual([0, 0, 1, 1, 0]);
  });

  it('ends with the last option, or with the last ones that fill it', () => {
    expect([20, -300, -950].map(offset => within(offset, measures))).toEqual([0, -300, -900]);
    expect(within(-950, { ...measures, toLast: false })).toBe(-600);
    expect(within(-10, { ...measures, count: 2, toLast: false })).toBe(0);
  });

  it.each([
    { index: 0, rests: 0 },
    { index: 3, rests: -300 },
    { index: 8, rests: -600 },
    // Free space is halved before the current option, and stands whole before the last ones.
    { index: 3, change: { optionWidth: 80 }, rests: 40 - 240 },
    { index: 9, change: { optionWidth: 80 }, rests: 80 - 480 },
    // The second one can't be centred without a hole before the first.
    { index: 1, change: { optionWidth: 80, visible: 1 }, rests: 0 },
    { index: 9, change: { exact: true, lead: -10 }, rests: -890 },
  ])('rests with option $index at $rests', ({ index, change, rests }) => {
    expect(restOf(index, { ...measures, ...change })).toBe(rests);
  });

  it.each([
    {
      name: 'the last 200 ms count',
      touches: [
        [0, 0, 0],
        [50, 0, 300],
        [90, 0, 400],
      ],
      now: 410,
      way: 80,
    },
    {
      name: 'a pause ends it',
      touches: [
        [0, 0, 0],
        [90, 0, 100],
      ],
      now: 400,
      way: 0,
    },
    {
      name: 'a vertical move is none',
      touches: [
        [0, 0, 0],
        [20, 30, 100],
      ],
      now: 100,
      way: 0,
    },
    { name: 'a tap is none', touches: [[0, 0, 0]], now: 50, way: 0 },
  ])('glides: $name', ({ touches, now, way }) => {
    const points = touches.map(([x, y, time]) => ({ x, y, time }));
    expect(glide(points, now, 1)).toBeCloseTo(way);
    expect(glide(points, now, -1)).toBeCloseTo(-way);
  });
});
